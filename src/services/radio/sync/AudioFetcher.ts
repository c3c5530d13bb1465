import { errorText } from '../../../lib/errorText';
import { runWithConcurrency } from '../../../lib/runWithConcurrency';
import { isPlainFileName } from '../files/fileNames';
import type { RadioDownloader } from '../files/RadioDownloader';
import type {
  RadioAudioEntry,
  RadioIndex,
  RadioIndexEntry,
  RadioSnapshot,
  RadioTelemetry,
} from '../programme';
import { isReady } from './radioSyncDiff';

export const RADIO_DOWNLOAD_CONCURRENCY = 2;

export interface AudioFetcherDeps {
  downloader: Pick<RadioDownloader, 'download'>;
  tell: RadioTelemetry;
  /** Each file waits for it. */
  lineIsFree: (signal: AbortSignal) => Promise<void>;
  /** Deletes something that is less worth than a new file. False when there is nothing. */
  makeRoom: () => Promise<boolean>;
}

/** Fetches the files that a programme lacks. */
export class AudioFetcher {
  /** A file that doesn't come for days is one trouble. */
  private troubles = { version: null as string | null, ids: new Set<string>() };
  /** Those that are on their way, or wait for their turn. */
  readonly coming = new Set<string>();

  constructor(private readonly deps: AudioFetcherDeps) {}

  /** `take` hears of each file as soon as it is there. Never rejects. */
  async fetch(
    { version, audios, index }: RadioSnapshot,
    signal: AbortSignal,
    take: (entry: RadioIndexEntry) => void,
  ): Promise<{ downloaded: string[]; isDiskFull: boolean }> {
    if (version !== this.troubles.version) this.troubles = { version, ids: new Set() };
    const downloaded: string[] = [];
    let isDiskFull = false;
    // An audio may be listed more than once.
    const wanted = new Map(fetchable(audios, index).map((audio) => [audio.id, audio]));
    for (const id of wanted.keys()) this.coming.add(id);
    await runWithConcurrency([...wanted.values()], RADIO_DOWNLOAD_CONCURRENCY, async (audio) => {
      const { id, checksum } = audio;
      try {
        await this.deps.lineIsFree(signal);
        if (isDiskFull || signal.aborted) return;
        const path = await this.download(audio, version ?? '', signal);
        if (signal.aborted) return;
        this.troubles.ids.delete(id);
        downloaded.push(id);
        take({ audioId: id, checksum: checksum ?? '', path, state: 'ready' });
      } catch (error) {
        if (signal.aborted) return;
        isDiskFull ||= isStorageFullError(error);
        this.report(id, error);
      } finally {
        this.coming.delete(id);
      }
    });
    return { downloaded, isDiskFull };
  }

  private async download(audio: RadioAudioEntry, version: string, signal: AbortSignal): Promise<string> {
    for (;;) {
      try {
        const { path } = await this.deps.downloader.download(audio, { version, signal });
        return path;
      } catch (error) {
        if (signal.aborted || !isStorageFullError(error) || !(await this.deps.makeRoom())) throw error;
      }
    }
  }

  private report(audioId: string, error: unknown): void {
    if (this.troubles.ids.has(audioId)) return;
    this.troubles.ids.add(audioId);
    if (isStorageFullError(error)) this.deps.tell('radio.storage_full', { audioId });
    else this.deps.tell('radio.download_failed', { audioId, error: errorText(error) });
  }
}

/** What isn't there, and can be: an id that is no file name stays missing. */
export const fetchable = (audios: readonly RadioAudioEntry[], index: RadioIndex): RadioAudioEntry[] =>
  audios.filter(({ id }) => !isReady(index, id) && isPlainFileName(id));

const SIGNS_OF_A_FULL_DISK = [
  'storage_full',
  'storage full',
  'enospc',
  'no space',
  'disk full',
  'out of space',
];

/** The device tells it only by its words. */
export function isStorageFullError(error: unknown): boolean {
  const text = errorText(error).toLowerCase();
  return SIGNS_OF_A_FULL_DISK.some((sign) => text.includes(sign));
}
