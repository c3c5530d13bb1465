import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { uptimeMs } from '../../../lib/Stopwatch';
import type { Media } from '../../media/Media';
import { extractUrlPath } from '../../media/urls';
import { versionOf } from '../mediaFile';

/** So many failures in a row end the attempts for now, whatever their cause. */
export const MAX_RETRY_ATTEMPTS = 3;

const MAX_ENTRIES = 500;
const ATTEMPTS_COUNT_FOR_MS = 86_400_000;
const PERMANENT_COOLDOWN_MS = 14_400_000;
const PASSING_COOLDOWN = { baseMs: 60_000, maxMs: 1_800_000 };

type Cooldown = 'none' | 'passing' | 'permanent';

interface Failures {
  /** What was asked for: a corrected address or a new version deserves an attempt at once. */
  source: string;
  count: number;
  lastAt: number;
  cooldown: Cooldown;
}

/** How often the download of each media has failed in a row, and which of them are not tried for a while. */
export class DownloadRetryTracker {
  /** The one that failed longest ago comes first. */
  private readonly failures = new Map<string, Failures>();

  getRetryCount(media: Media): number {
    return this.find(media)?.count ?? 0;
  }

  /** The number of failures in a row, this one included. */
  recordAttempt(media: Media, { isPermanent }: { isPermanent: boolean }): number {
    const count = this.getRetryCount(media) + 1;
    const cooldown = isPermanent ? 'permanent' : count >= MAX_RETRY_ATTEMPTS ? 'passing' : 'none';
    this.failures.delete(media.id);
    const [oldest] = this.failures.keys();
    if (oldest !== undefined && this.failures.size >= MAX_ENTRIES) this.failures.delete(oldest);
    this.failures.set(media.id, { source: sourceOf(media), count, lastAt: uptimeMs(), cooldown });
    return count;
  }

  isCoolingDown(media: Media): boolean {
    const failures = this.find(media);
    return failures !== undefined && uptimeMs() - failures.lastAt <= cooldownMs(failures);
  }

  clearRetry({ id }: Media): void {
    this.failures.delete(id);
  }

  /** What failed because of a bad line is tried again. */
  connectionReturned(): void {
    for (const [id, { cooldown }] of this.failures) if (cooldown !== 'permanent') this.failures.delete(id);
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

const sourceOf = (media: Media) => `${extractUrlPath(media.url)} ${versionOf(media)}`;

function cooldownMs({ cooldown, count }: Failures): number {
  if (cooldown === 'none') return -Infinity;
  if (cooldown === 'permanent') return PERMANENT_COOLDOWN_MS;
  return computeBackoffDelay({ attempt: count - MAX_RETRY_ATTEMPTS + 1, ...PASSING_COOLDOWN });
}
