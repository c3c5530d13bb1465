import { Listeners } from '../../lib/Listeners';
import type { ApplicationState, Intents, SteadyTimers } from '../application';
import { HoldableTimers } from '../HoldableTimers';
import { uncaught } from '../uncaught';

export class MemoryApplicationState implements ApplicationState {
  current = 'active';
  private readonly listeners = new Listeners<[string]>(uncaught);

  subscribe(listener: (state: string) => void): () => void {
    return this.listeners.add(listener);
  }

  change(state: string): void {
    this.current = state;
    this.listeners.tell(state);
  }
}

type TimerFunctions = Pick<HoldableTimers, 'setTimeout' | 'setInterval' | 'clearTimeout' | 'clearInterval'>;

export class MemoryTimers implements SteadyTimers {
  private steady: TimerFunctions = globalThis;
  private holdAll: () => void = () => undefined;

  constructor(private readonly state: MemoryApplicationState) {}

  after(ms: number, ring: () => void): () => void {
    const { steady } = this;
    const timer = steady.setTimeout(ring, ms);
    return () => steady.clearTimeout(timer);
  }

  every(ms: number, ring: () => void): () => void {
    const { steady } = this;
    const timer = steady.setInterval(ring, ms);
    return () => steady.clearInterval(timer);
  }

  /**
   * From now on all timers are this device's: the ordinary ones stand still while something lies in front of the player.
   * Returns the way back.
   */
  takeOver(): () => void {
    const steady = new HoldableTimers();
    const ordinary = new HoldableTimers();
    this.steady = steady;
    ordinary.hold(this.state.current !== 'active');
    const leave = this.state.subscribe((state) => ordinary.hold(state !== 'active'));
    const giveBack = ordinary.install();
    this.holdAll = () => {
      leave();
      ordinary.hold(true);
      steady.hold(true);
    };
    return () => {
      leave();
      giveBack();
    };
  }

  /** The logic has ended: none of its timers rings any more. */
  end(): void {
    this.holdAll();
  }
}

/** Android's flag. */
const NEW_TASK = 0x10000000;

/** The system's screens, which lie in front of the player until it or somebody brings it back. */
export class MemoryIntents implements Intents {
  androidApiLevel = 31;
  /** The system doesn't let the player come back by itself, and says nothing. */
  refusesReturn = false;
  /** How often the player has asked for its return. */
  returns = 0;
  /** What was opened, the newest last. */
  readonly opened: string[] = [];
  /** Actions that this system has no screen for. */
  readonly missing = new Set<string>();
  private isVisiting = false;

  constructor(private readonly state: MemoryApplicationState) {}

  openApplication(): void {
    this.returns += 1;
    if (!this.refusesReturn) queueMicrotask(() => this.state.change('active'));
  }

  async startActivity(action: string, { flags = 0 } = {}): Promise<void> {
    if (this.isVisiting) throw new Error('Another visit lasts');
    this.isVisiting = true;
    try {
      this.leaveFor(action);
      await new Promise<void>((resolve) => {
        // The system answers at once, before anybody waits for it.
        if (flags & NEW_TASK) return;
        const leave = this.state.subscribe((state) => {
          if (state !== 'active') return;
          leave();
          resolve();
        });
      });
    } finally {
      this.isVisiting = false;
    }
  }

  async sendIntent(action: string): Promise<void> {
    this.leaveFor(action);
  }

  async openOwnSettings(): Promise<void> {
    this.leaveFor('own settings');
  }

  private leaveFor(screen: string): void {
    if (this.missing.has(screen)) throw new Error(`No screen for ${screen}`);
    this.opened.push(screen);
    this.state.change('background');
  }
}
