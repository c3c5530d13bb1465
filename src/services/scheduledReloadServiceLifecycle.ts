import { HeldManager } from '../lib/HeldManager';
import { Stopwatch } from '../lib/Stopwatch';
import { getLogger } from './logging/getLogger';
import { scheduledReloadService, type ScheduledReloadService } from './scheduledReloadService';

const log = getLogger('scheduled-reload');

const CHECK_MS = 60_000;
/** A little less than the window, whose end would else take the last chance of a playlist without ends of items. */
const FALLBACK_MS = 29.5 * 60_000;

/** Looks at the clock every minute, and doesn't wait for the end of an item for ever. */
export class ScheduledReloadServiceLifecycle {
  private readonly manager = new HeldManager(
    () => void this.start(),
    () => this.stop(),
  );
  private interval: ReturnType<typeof setInterval> | undefined;
  private readonly pendingFor = new Stopwatch();

  constructor(private readonly service: ScheduledReloadService = scheduledReloadService) {}

  /** Returns the release. */
  readonly registerConsumer = (): (() => void) => this.manager.registerConsumer();

  private async start(): Promise<void> {
    this.interval = setInterval(() => this.check(), CHECK_MS);
    await this.service.loadCompletedWindowKey();
    this.check();
  }

  private stop(): void {
    clearInterval(this.interval);
  }

  private check(): void {
    const wasPending = this.service.store.getState().isPendingReload;
    if (wasPending && this.pendingFor.isRunning && !this.pendingFor.isWithin(FALLBACK_MS)) {
      log.warn('[SCHEDULED-RELOAD] Fallback timeout — forcing reload (no media transition in 30min)');
      void this.service.trigger();
      return;
    }
    this.service.checkTime();
    const { isPendingReload } = this.service.store.getState();
    if (!isPendingReload) this.pendingFor.reset();
    else if (!wasPending) this.pendingFor.start();
  }
}

export const scheduledReloadServiceLifecycle = new ScheduledReloadServiceLifecycle();
