import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('use-secret-sequence');

const COOLDOWN_MS = 2000;
const FORCED_STEP_MS = 100;

export interface SecretOptions {
  sequenceLength?: number;
  /** The longest pause between two presses. */
  resetTimeout?: number;
  onSequenceComplete?: () => void;
  /** `clickCount` has changed. */
  onProgress?: () => void;
}

/** Counts presses of one key; who calls it decides which. */
export class SecretSequence {
  private count = 0;
  private readonly sinceCompletion = new Stopwatch();
  private resetTimer: ReturnType<typeof setTimeout> | undefined;
  private forcedTimer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly options: SecretOptions) {}

  get clickCount(): number {
    return this.count;
  }

  get isActive(): boolean {
    return this.count > 0;
  }

  registerClick(): void {
    const { sequenceLength = 5, resetTimeout = 3000 } = this.options;
    const count = this.count + 1;
    log.info('Press registered', { count, sequenceLength });
    if (count >= sequenceLength) {
      if (!this.isTooSoon('Sequence completion too fast - ignoring')) {
        log.info('Secret sequence completed!');
        this.complete();
      }
      this.resetSequence();
      return;
    }
    if (count === 1) log.info('Sequence is active');
    this.moveTo(count);
    clearTimeout(this.resetTimer);
    this.resetTimer = setTimeout(() => {
      log.info('Click sequence reset by timeout');
      this.resetSequence();
    }, resetTimeout);
  }

  /** Another key has been pressed. */
  cancelSequence(): void {
    log.info('Sequence cancelled - invalid event received');
    this.resetSequence();
  }

  resetSequence(): void {
    clearTimeout(this.resetTimer);
    this.moveTo(0);
  }

  /** Plays the whole sequence without keys, for whoever has a debugger in the place of a remote control. */
  forceActivateSequence(): void {
    const { sequenceLength = 5 } = this.options;
    if (this.isTooSoon('Force activation too fast - ignoring')) return;
    log.info('Force activating secret sequence');
    clearInterval(this.forcedTimer);
    this.resetSequence();
    let step = 0;
    this.forcedTimer = setInterval(() => {
      step += 1;
      log.info('Forced step', { step, sequenceLength });
      if (step < sequenceLength) {
        this.moveTo(step);
        return;
      }
      clearInterval(this.forcedTimer);
      log.info('Force sequence completed!');
      this.complete();
      this.resetSequence();
    }, FORCED_STEP_MS);
  }

  private isTooSoon(text: string): boolean {
    const isTooSoon = this.sinceCompletion.isWithin(COOLDOWN_MS);
    if (isTooSoon) log.info(text, { elapsedMs: this.sinceCompletion.elapsedMs });
    return isTooSoon;
  }

  private complete(): void {
    this.sinceCompletion.start();
    this.options.onSequenceComplete?.();
  }

  private moveTo(count: number): void {
    if (count === this.count) return;
    this.count = count;
    this.options.onProgress?.();
  }
}
