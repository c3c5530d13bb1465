import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { SingleFlight } from '../../../lib/SingleFlight';
import { Stopwatch } from '../../../lib/Stopwatch';
import type { PersistentQueueCore, QueueItem } from '../../queue/PersistentQueueCore';

const RETRY = { baseMs: 500, maxMs: 30_000 };

/**
 * When the batches of a stored queue go out: as soon as one is full, or else after a while, and one at a time. A pause
 * after an attempt is never cut short, however many items come meanwhile; so a dead server is not asked again by each
 * of them. How a batch is sent is for the heirs to say.
 */
export abstract class BatchSender<Item extends QueueItem> {
  /** Attempts since the last success. */
  protected failures = 0;
  /**
   * So many go at once. Its heirs halve it where a smaller batch may pass: so a slow network can cope, and the one item
   * is found that the server won't have.
   */
  protected batchLimit: number;
  private timer: ReturnType<typeof setTimeout> | null = null;
  private isPausing = false;
  private readonly sinceTimer = new Stopwatch();
  private readonly sending = new SingleFlight<void>();

  constructor(
    protected readonly queue: PersistentQueueCore<Item>,
    private readonly batch: { maxItems: number; maxMillis: number },
  ) {
    this.batchLimit = batch.maxItems;
  }

  /** What waits on the disk, or for it. */
  get queuedBytes(): number {
    return this.queue.bytes;
  }

  /** A timer that runs already is neither replaced nor put off. */
  scheduleTimer(): void {
    if (!this.timer) this.flushAfter(this.batch.maxMillis);
  }

  /** One attempt, whoever asks for it while it runs. */
  flush(): Promise<void> {
    return this.sending.run(async () => {
      await this.queue.initialize();
      if (this.queue.size > 0) await this.sendBatch();
    });
  }

  /** Sends what there is without waiting for more, or for the end of a pause. */
  forceFlush(): Promise<void> {
    this.cancelTimer();
    return this.flush();
  }

  /** Rests until the next item or connection. What is queued is on the disk when this settles. */
  async destroy(): Promise<void> {
    this.rest();
    await this.queue.flushPersist();
  }

  reset(): Promise<void> {
    return this.destroy();
  }

  /** Forgets everything, for the next owner of the screen. */
  async clear(): Promise<void> {
    this.rest();
    await this.queue.clear();
  }

  protected abstract sendBatch(): Promise<void>;

  /** To be called for every item that was queued. */
  protected async sendSoon(): Promise<void> {
    if (this.queue.size >= this.batch.maxItems && !this.isPausing) await this.flush();
    else this.scheduleTimer();
  }

  /** Whether most of the wait for more items is over. */
  protected get isAlmostTime(): boolean {
    return (
      this.timer !== null && !this.isPausing && !this.sinceTimer.isWithin((this.batch.maxMillis * 2) / 3)
    );
  }

  protected noteSuccess(): void {
    this.failures = 0;
    this.batchLimit = Math.min(this.batch.maxItems, 2 * this.batchLimit);
  }

  /** To be called after a failure: the pauses grow until an attempt succeeds. */
  protected pauseLonger(jitterMs: number): void {
    this.failures += 1;
    const pauseMs = computeBackoffDelay({ attempt: this.failures, ...RETRY, jitterMs });
    // Screens that all lost their server at once would else ask for it together, for as long as it is away.
    const spreadMs = pauseMs < RETRY.maxMs ? 0 : Math.random() * RETRY.maxMs;
    this.pause(pauseMs + spreadMs);
  }

  /** The next attempt comes after so long, and not before. */
  protected pause(ms: number): void {
    this.flushAfter(ms);
    this.isPausing = true;
  }

  private rest(): void {
    this.cancelTimer();
    this.failures = 0;
  }

  private flushAfter(ms: number): void {
    this.cancelTimer();
    this.sinceTimer.start();
    this.timer = setTimeout(() => {
      this.cancelTimer();
      void this.flush();
    }, ms);
  }

  private cancelTimer(): void {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
    this.isPausing = false;
  }
}
