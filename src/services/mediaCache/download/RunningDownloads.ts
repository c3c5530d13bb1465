import type { Media } from '../../media/Media';

interface Download {
  mediaId: string;
  result: Promise<Media>;
}

/** The downloads that run now, one for each file. Who needs the same file waits for the one that runs. */
export class RunningDownloads {
  private readonly byHash = new Map<string, Download>();

  get count(): number {
    return this.byHash.size;
  }

  isRunning(mediaId: string): boolean {
    return [...this.byHash.values()].some((download) => download.mediaId === mediaId);
  }

  find(hash: string): Promise<Media> | undefined {
    return this.byHash.get(hash)?.result;
  }

  run(hash: string, mediaId: string, download: () => Promise<Media>): Promise<Media> {
    // Gone before its end is heard: who waited for it in vain starts anew.
    const result = download().finally(() => this.byHash.delete(hash));
    this.byHash.set(hash, { mediaId, result });
    return result;
  }
}
