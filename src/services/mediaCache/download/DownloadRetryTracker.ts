import { BoundedMap } from '../../../lib/BoundedMap';
import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { uptimeMs } from '../../../lib/Stopwatch';
import { versionOf } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { extractForeignPath } from '../../media/urls';

/** So many failures in a row end the attempts for now, whatever their cause. */
export const MAX_RETRY_ATTEMPTS = 3;

/** More than a playlist has items: with fewer, a long one that fails forgets each pause before it is over. */
const MAX_ENTRIES = 10_000;
const ATTEMPTS_COUNT_FOR_MS = 86_400_000;
const PASSING_COOLDOWN = { baseMs: 15_000, maxMs: 240_000 };
/** Also a refusal may be over soon: a portal's, or that of a storage which gets its file after the playlist. */
const PERMANENT_COOLDOWN = { baseMs: 60_000, maxMs: 14_400_000 };

/**
 * What a bad line causes passes; a refusal may last; a whole file that isn't the right one, or that the disk has no room
 * for, costs its transfer each time.
 */
type Cause = 'passing' | 'refused' | 'costly';

interface Failures {
  /** What was asked for: a corrected address, size or version deserves an attempt at once. */
  source: string;
  count: number;
  /** How many of them, the last ones, were refusals for good. */
  refusals: number;
  costly: number;
  lastAt: number;
}

/** How often the download of each media has failed in a row, and which of them are not tried for a while. */
export class DownloadRetryTracker {
  private readonly failures = new BoundedMap<Failures>(MAX_ENTRIES);

  getRetryCount(media: Media): number {
    return this.find(media)?.count ?? 0;
  }

  /** The number of failures in a row, this one included. */
  recordAttempt(media: Media, cause: Cause): number {
    const { count: before = 0, refusals = 0, costly = 0 } = this.find(media) ?? {};
    const count = before + 1;
    this.failures.set(media.id, {
      source: sourceOf(media),
      count,
      refusals: cause === 'refused' ? refusals + 1 : 0,
      costly: cause === 'costly' ? costly + 1 : costly,
      lastAt: uptimeMs(),
    });
    return count;
  }

  /** Whether the media is left alone for now. */
  hasPermanentFailure(media: Media): boolean {
    const failures = this.find(media);
    return failures !== undefined && uptimeMs() - failures.lastAt <= cooldownMs(failures);
  }

  clearRetry({ id }: Media): void {
    this.failures.delete(id);
  }

  /**
   * Our server answers again, or more of the media's file has come: a bad line or a portal may be all that was wrong, but
   * for what is costly.
   */
  forgive(media?: Media): void {
    for (const [id, { costly }] of this.failures) {
      if (costly === 0 && (media?.id ?? id) === id) this.failures.delete(id);
    }
  }

  clearAll(): void {
    this.failures.clear();
  }

  private find(media: Media): Failures | undefined {
    const failures = this.failures.get(media.id);
    const holds =
      failures?.source === sourceOf(media) && uptimeMs() - failures.lastAt <= ATTEMPTS_COUNT_FOR_MS;
    return holds ? failures : undefined;
  }
}

function sourceOf(media: Media): string {
  const { md5, optimizedSize } = media.metadata?.optimization ?? {};
  return [extractForeignPath(media.url ?? ''), versionOf(media), md5, optimizedSize].join(' ');
}

function cooldownMs({ refusals, costly, count }: Failures): number {
  const lasting = refusals + costly;
  if (lasting > 0) return computeBackoffDelay({ attempt: lasting, ...PERMANENT_COOLDOWN });
  if (count < MAX_RETRY_ATTEMPTS) return -Infinity;
  return computeBackoffDelay({ attempt: count - MAX_RETRY_ATTEMPTS + 1, ...PASSING_COOLDOWN });
}
