import { uptimeMs } from '../../../lib/Stopwatch';
import type { RadioMetricsDelta } from './RadioMetricsDelta';

/** The player stood still for longer: nobody knows what was heard. */
const LONGEST_TICK_SEC = 300;

interface Counters {
  onAirSec: number;
  silenceSec: number;
  plays: number;
  interleaves: number;
  skips: number;
  restarts: number;
}

interface AudioCounters {
  plays: number;
  onAirSec: number;
}

type DayBucket = Counters & { perAudio: Map<string, AudioCounters> };

/** Counts for each day how long the radio was heard, and what it played. */
export class RadioMetricsAccumulator {
  /** By day, the first begun first. */
  private readonly buckets = new Map<string, DayBucket>();
  private lastTick: { uptime: number; day: string } | null = null;

  constructor(
    private readonly timeZone: () => string | undefined = () => undefined,
    private readonly now: () => number = Date.now,
  ) {}

  get hasPending(): boolean {
    return this.buckets.size > 0;
  }

  /**
   * What is told holds for the whole time since the last tick, unless less of the audio was heard. The first one only
   * begins to measure.
   */
  tick(isPlaying: boolean, audioId: string | null = null, heardSec = Infinity): void {
    const before = this.lastTick;
    this.lastTick = { uptime: uptimeMs(), day: this.day };
    if (!before) return;
    const seconds = Math.min(Math.round((this.lastTick.uptime - before.uptime) / 1000), LONGEST_TICK_SEC);
    if (seconds === 0) return;
    const bucket = this.bucketFor(before.day);
    const onAirSec = isPlaying ? Math.min(seconds, Math.round(heardSec)) : 0;
    bucket.onAirSec += onAirSec;
    bucket.silenceSec += seconds - onAirSec;
    if (onAirSec > 0 && audioId !== null) this.audioBucket(bucket, audioId).onAirSec += onAirSec;
  }

  /** The time until the next tick belongs to nobody. */
  pause(): void {
    this.lastTick = null;
  }

  play(audioId: string): void {
    this.countAudio('plays', audioId);
  }

  interleave(audioId: string): void {
    this.countAudio('interleaves', audioId);
  }

  skip(): void {
    this.today().skips += 1;
  }

  restart(): void {
    this.today().restarts += 1;
  }

  /** One for each day. They stay. */
  deltas(): RadioMetricsDelta[] {
    return [...this.buckets].map(([day, { perAudio, ...counters }]) => ({
      day,
      ...counters,
      perAudio: [...perAudio].map(([audioId, counts]) => ({ audioId, ...counts })),
    }));
  }

  drain(): RadioMetricsDelta[] {
    const deltas = this.deltas();
    this.buckets.clear();
    return deltas;
  }

  /** Takes back what couldn't be sent. */
  restore(deltas: readonly RadioMetricsDelta[]): void {
    for (const delta of deltas) {
      const bucket = this.bucketFor(delta.day);
      for (const name of COUNTERS) bucket[name] += delta[name];
      for (const { audioId, plays, onAirSec } of delta.perAudio) {
        const audio = this.audioBucket(bucket, audioId);
        audio.plays += plays;
        audio.onAirSec += onAirSec;
      }
    }
  }

  today(): DayBucket {
    return this.bucketFor(this.day);
  }

  bucketFor(day: string): DayBucket {
    const bucket = this.buckets.get(day) ?? {
      onAirSec: 0,
      silenceSec: 0,
      plays: 0,
      interleaves: 0,
      skips: 0,
      restarts: 0,
      perAudio: new Map(),
    };
    this.buckets.set(day, bucket);
    return bucket;
  }

  audioBucket({ perAudio }: DayBucket, audioId: string): AudioCounters {
    const audio = perAudio.get(audioId) ?? { plays: 0, onAirSec: 0 };
    perAudio.set(audioId, audio);
    return audio;
  }

  private get day(): string {
    return localDay(this.now(), this.timeZone());
  }

  private countAudio(kind: 'plays' | 'interleaves', audioId: string): void {
    const bucket = this.today();
    bucket[kind] += 1;
    this.audioBucket(bucket, audioId).plays += 1;
  }
}

const COUNTERS = ['onAirSec', 'silenceSec', 'plays', 'interleaves', 'skips', 'restarts'] as const;

/** "YYYY-MM-DD" in that time zone, or else in the device's. */
export function localDay(ms: number, timeZone?: string): string {
  const parts = new Intl.DateTimeFormat('en-US', {
    timeZone,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
  }).formatToParts(ms);
  const part = (type: Intl.DateTimeFormatPartTypes) => parts.find((each) => each.type === type)?.value ?? '';
  return `${part('year').padStart(4, '0')}-${part('month')}-${part('day')}`;
}
