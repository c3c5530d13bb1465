import * as v from 'valibot';

import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { HeldManager } from '../../../lib/HeldManager';
import { inTime } from '../../../lib/inTime';
import { SingleFlight } from '../../../lib/SingleFlight';
import { device, type KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { metricsBatcher, type MetricsBatcher } from '../../metricsBatcher';
import { GatheredWrites } from '../../persistence/GatheredWrites';
import { safeJsonParse } from '../../persistence/safeJsonParse';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';
import { getCurrentTime } from '../../serverClock';
import { healthEventBatcher, type HealthEventBatcher } from '../../telemetry/healthEventBatcher';
import type { RadioTelemetry } from '../programme';
import { RadioMetricsAccumulator } from './RadioMetricsAccumulator';
import { type RadioMetricsDelta, radioMetricsDeltaSchema } from './RadioMetricsDelta';
import { flushRadioMetrics, postRadioDelta } from './radioMetricsReporter';
import { accumulateMetric, forwardToHealth, forwardToMetrics } from './radioTelemetryForwarding';

const log = getLogger('radio-player');

const UNSENT_KEY = ACCOUNT_KEYS.RADIO_UNSENT_COUNTS;
const TICK_MS = 15_000;
const TICKS_PER_FLUSH = 8;
/**
 * The server adds up what it gets, and may have taken what it didn't confirm in time: so that comes again ever more seldom,
 * in the end once an hour.
 */
const MOST_SKIPPED = 31;
const MAY_HAVE_ARRIVED = /^(Request aborted|HTTP 504)/;
/** What a power cut may cost of the counts while the server doesn't take them. */
const SAVE_WITHIN_MS = 600_000;
/** A restart doesn't wait longer for the server. */
const LAST_FLUSH_MS = 3_000;

/**
 * The true record of what was heard: each play and each trouble at once, and the counts of the day. What the server
 * hasn't taken outlives the reboots of the radio and those of the player.
 */
export class RadioRecord {
  private counts = newCounts();
  /** On their way to the server, which may not get them. */
  private sending: RadioMetricsDelta[] = [];
  private isSaved = false;
  /** What the disk tells from then on, however late it is asked, is of an account that has gone. */
  private hasForgotten = false;
  private onAir: string | null = null;
  /** Of the audio on the air, in seconds. */
  private position = () => 0;
  private measuredTo = 0;
  private ticks = 0;
  /** So many regular flushes are left out after the last one, and so many of these are still to come. */
  private skipped = 0;
  private toSkip = 0;
  private timer: ReturnType<typeof setInterval> | undefined;
  private readonly flight = new SingleFlight<void>();
  private readonly writes: GatheredWrites;
  private readonly running = new HeldManager(
    () => {
      this.measure();
      this.timer = setInterval(() => this.tick(), TICK_MS);
    },
    () => {
      clearInterval(this.timer);
      this.measure();
      this.counts.pause();
      void this.flush();
    },
  );

  constructor(
    private readonly storage: KeyValueStore = device.storage,
    private readonly plays: Pick<MetricsBatcher, 'enqueue'> = metricsBatcher,
    private readonly troubles: Pick<HealthEventBatcher, 'enqueue'> = healthEventBatcher,
    private readonly post = (delta: RadioMetricsDelta) => postRadioDelta(delta),
  ) {
    this.writes = GatheredWrites.of(storage);
  }

  /** Takes whatever the radio has to tell. */
  readonly tell: RadioTelemetry = (name, data) => {
    log.info(name, data);
    forwardToMetrics(this.plays, name, data, getCurrentTime);
    accumulateMetric(this.counts, name, data);
    forwardToHealth(this.troubles, name, data, getCurrentTime);
  };

  /** Measures the time for as long as the radio runs, also while it is silent. Returns the way to end it. */
  begin(position: () => number): () => void {
    this.position = position;
    return this.running.registerConsumer();
  }

  get audioOnAir(): string | null {
    return this.onAir;
  }

  setAudioOnAir(audioId: string | null): void {
    if (this.running.isHeld) this.measure();
    this.onAir = audioId;
    this.measuredTo = 0;
  }

  /** The radio has given up, and is started again. */
  countRestart(): void {
    this.counts.restart();
  }

  /** Never rejects. */
  flush(): Promise<void> {
    return this.flight.run(async () => {
      const { counts } = this;
      this.sending = counts.deltas();
      // The account may go meanwhile, and the next one must not get its days.
      const isMine = () => counts === this.counts;
      let isDoubtful = false;
      await flushRadioMetrics(counts, async (delta) => {
        if (!isMine()) throw new Error('conta removida');
        try {
          await this.post(delta);
        } catch (error) {
          isDoubtful ||= MAY_HAVE_ARRIVED.test(errorText(error));
          throw error;
        }
      });
      this.skipped = isDoubtful ? Math.min(2 * this.skipped + 1, MOST_SKIPPED) : 0;
      this.toSkip = this.skipped;
      if (!isMine()) return;
      this.sending = [];
      if (counts.hasPending) this.saveLater();
      else if (this.isSaved) void this.save();
    });
  }

  /** What was left unsent before the restart. */
  async load(): Promise<void> {
    await guarded(log.warn, 'Contagens da rádio não recuperadas', async () => {
      const text = await this.storage.get(UNSENT_KEY);
      if (text === null || this.hasForgotten) return;
      this.isSaved = true;
      this.counts.restore(safeJsonParse(text, [], v.array(radioMetricsDeltaSchema)));
    });
  }

  /** Before a restart. */
  async rest(): Promise<void> {
    if (this.running.isHeld) this.measure();
    // What the server takes now needn't be stored, nor sent once more after the restart.
    await inTime(this.flush(), LAST_FLUSH_MS, undefined);
    await this.save();
  }

  /** The next owner's dashboard must not count what the screen played for this one. */
  forget(): Promise<void> {
    this.hasForgotten = true;
    this.counts = newCounts();
    this.sending = [];
    this.onAir = null;
    this.flight.forget();
    return this.save();
  }

  private tick(): void {
    this.measure();
    this.ticks += 1;
    if (this.ticks % TICKS_PER_FLUSH !== 0) return;
    if (this.toSkip === 0) return void this.flush();
    this.toSkip -= 1;
    this.saveLater();
  }

  private measure(): void {
    const position = this.position();
    // One that stands still is heard by nobody.
    this.counts.tick(this.onAir !== null, this.onAir, Math.max(0, position - this.measuredTo));
    this.measuredTo = position;
  }

  private saveLater(): void {
    this.writes.writeSoon(this.takeUnsent, SAVE_WITHIN_MS);
  }

  private save(): Promise<void> {
    this.writes.writeSoon(this.takeUnsent);
    return this.writes.writeNow();
  }

  private readonly takeUnsent = (): ReadonlyMap<string, string | null> => {
    const unsent = [...this.sending, ...this.counts.deltas()];
    this.isSaved = unsent.length > 0;
    return new Map([[UNSENT_KEY, this.isSaved ? JSON.stringify(unsent) : null]]);
  };
}

const newCounts = () => new RadioMetricsAccumulator(undefined, getCurrentTime);

export const radioRecord = new RadioRecord();
