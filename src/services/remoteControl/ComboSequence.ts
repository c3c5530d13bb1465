import { Stopwatch } from '../../lib/Stopwatch';
import type { RemoteKey } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('use-combo-sequence');

export interface ComboOptions {
  sequence: readonly RemoteKey[];
  /** The longest pause between two of its keys. */
  resetTimeout?: number;
  /** A completion so soon after the last one is dropped. */
  completionCooldown?: number;
  onSequenceComplete?: () => void;
  /** `progress` has changed. */
  onProgress?: () => void;
}

/** Recognises one sequence of keys. A wrong key ends the attempt, and doesn't begin the next one. */
export class ComboSequence {
  readonly expectedSequence: readonly RemoteKey[];
  private position = 0;
  private readonly sinceCompletion = new Stopwatch();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly options: ComboOptions) {
    this.expectedSequence = options.sequence;
  }

  /** How many keys have been right so far. */
  get progress(): number {
    return this.position;
  }

  get isActive(): boolean {
    return this.position > 0;
  }

  get nextExpectedKey(): RemoteKey | null {
    return this.expectedSequence[this.position] ?? null;
  }

  registerKey(key: RemoteKey): void {
    const { position, nextExpectedKey: expected } = this;
    const { length } = this.expectedSequence;
    log.debug('Key received', { pressed: key, expected, position, length });
    if (key !== expected) {
      if (!this.isActive) return;
      log.debug('Wrong key - resetting sequence', { pressed: key, expected, position });
      this.resetSequence();
      return;
    }
    if (position === 0) log.info('Combo sequence started', { sequence: this.text });
    if (position === length - 1) this.complete();
    else {
      this.awaitNextKey();
      this.moveTo(position + 1);
      const remaining = length - this.position;
      log.debug('Progress updated', { progress: this.position, next: this.nextExpectedKey, remaining });
    }
  }

  resetSequence(): void {
    this.end();
    log.debug('Sequence reset');
  }

  private complete(): void {
    const { completionCooldown = 2000, onSequenceComplete } = this.options;
    if (this.sinceCompletion.isWithin(completionCooldown)) {
      const { elapsedMs } = this.sinceCompletion;
      log.debug('Sequence completion ignored (cooldown)', { elapsedMs, completionCooldown });
      this.resetSequence();
      return;
    }
    log.info('Combo sequence completed!', { sequence: this.text });
    this.sinceCompletion.start();
    this.end();
    onSequenceComplete?.();
  }

  private awaitNextKey(): void {
    const { resetTimeout = 5000 } = this.options;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      log.debug('Sequence reset by timeout', { resetTimeout });
      this.resetSequence();
    }, resetTimeout);
  }

  private end(): void {
    clearTimeout(this.timer);
    this.moveTo(0);
  }

  private moveTo(position: number): void {
    if (position === this.position) return;
    this.position = position;
    this.options.onProgress?.();
  }

  private get text(): string {
    return this.expectedSequence.join(' -> ');
  }
}
