import type { Media } from '../../media/Media';

interface Download {
  mediaId: string;
  result: Promise<Media>;
  stop(): void;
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

  /** The download ends early when its own signal aborts, as it does with the session's. */
  run(
    hash: string,
    { mediaId, session }: { mediaId: string; session: AbortSignal },
    download: (signal: AbortSignal) => Promise<Media>,
  ): Promise<Media> {
    const life = new AbortController();
    const stop = () => life.abort();
    session.addEventListener('abort', stop);
    // Gone before its end is heard: who waited for it in vain starts anew.
    const result = download(life.signal).finally(() => {
      session.removeEventListener('abort', stop);
      this.byHash.delete(hash);
    });
    this.byHash.set(hash, { mediaId, result, stop });
    return result;
  }

  /** Leaves the line to these files. Completes when the others have ended. */
  async stopAllBut(hashes: ReadonlySet<string>): Promise<void> {
    const others = [...this.byHash].filter(([hash]) => !hashes.has(hash)).map(([, download]) => download);
    others.forEach((download) => download.stop());
    await Promise.allSettled(others.map(({ result }) => result));
  }
}
