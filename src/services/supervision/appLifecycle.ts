import { errorText } from '../../lib/errorText';
import { Listeners } from '../../lib/Listeners';
import { Stopwatch, uptimeMs } from '../../lib/Stopwatch';
import { type ApplicationState, type ApplicationStateName, device, type SteadyTimers } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('app-lifecycle');

/** A shorter stay in the background, such as behind a system message, is none. */
export const SUSTAINED_BACKGROUND_MS = 700;

/** For a screen of the system that somebody passes through. */
export const DEFAULT_EXPECTED_BACKGROUND_WINDOW_MS = 60_000;
/** For a question of the system, about a permission or an installation: somebody has to find the remote control. */
export const SYSTEM_QUESTION_MS = 300_000;
/** One question of the system can follow another at once. */
const RETURN_MS = 1500;

/** "sustained-background" comes again when an expected absence has lasted its time and the player is still away. */
export interface AppLifecycleEvent {
  phase: 'foreground' | 'background' | 'sustained-background';
  state: ApplicationStateName;
  prevState: ApplicationStateName;
  backgroundDurationMs: number;
  /** The player was left on purpose, and not for longer than was said. */
  isExpected: boolean;
}

type Observer = (event: AppLifecycleEvent) => void;

const nothing = () => undefined;

const isBackground = (state: ApplicationStateName) => state === 'background' || state === 'inactive';

/** Follows the application into the background and back, for everybody who has to stop and go on with it. */
export class AppLifecycleManager {
  private isStarted = false;
  private currentState: ApplicationStateName;
  private readonly inBackground = new Stopwatch();
  private stopSustained: () => void = nothing;
  /** In uptime. */
  private expectedBackgroundUntil = -Infinity;
  private stopExpected: () => void = nothing;
  /** What a subscriber that joins in the middle of a stay in the background has missed. */
  private lastEvent: AppLifecycleEvent | null = null;
  private readonly observers = new Listeners<[AppLifecycleEvent]>((error) =>
    log.error('Observer de AppLifecycle lançou — isolado', {
      error: errorText(error),
      phase: this.lastEvent?.phase,
    }),
  );

  constructor(
    private readonly application: ApplicationState = device.applicationState,
    private readonly timers: SteadyTimers = device.timers,
  ) {
    this.currentState = application.current;
  }

  readonly subscribe = (observer: Observer): (() => void) => {
    this.start();
    const leave = this.observers.add(observer);
    if (this.lastEvent && this.lastEvent.phase !== 'foreground') observer(this.lastEvent);
    return leave;
  };

  readonly getState = (): ApplicationStateName =>
    this.isStarted ? this.currentState : this.application.current;

  readonly isForeground = (): boolean => this.getState() === 'active';

  /** To be called before the player is left on purpose. Never shortens what was said before. */
  readonly markIntentionalSystemActivity = (durationMs = DEFAULT_EXPECTED_BACKGROUND_WINDOW_MS): void => {
    const until = uptimeMs() + durationMs;
    if (until > this.expectedBackgroundUntil) {
      this.expectedBackgroundUntil = until;
      log.info('expected background window marked', { durationMs, untilTimestamp: Date.now() + durationMs });
    }
    this.awaitEndOfExpected();
  };

  /** For a trip that came to nothing; one that ends needs no word. */
  readonly clearIntentionalSystemActivity = (): void => {
    if (this.expectedBackgroundUntil === -Infinity) return;
    this.stopExpected();
    this.expectedBackgroundUntil = -Infinity;
    log.debug('expected background window cleared');
    const { lastEvent } = this;
    // Whoever let the absence pass must hear that it is none any more, also one that was announced in the middle of it.
    if (lastEvent?.phase === 'sustained-background') this.emitSustained(lastEvent.prevState);
  };

  /** The player was left on purpose, or is about to be. */
  readonly isExpectedBackground = (): boolean => uptimeMs() < this.expectedBackgroundUntil;

  private awaitEndOfExpected(longestMs = Infinity): void {
    this.stopExpected();
    const leftMs = this.expectedBackgroundUntil - uptimeMs();
    if (leftMs <= 0) return;
    this.stopExpected = this.timers.after(Math.min(leftMs, longestMs), this.clearIntentionalSystemActivity);
  }

  private start(): void {
    if (this.isStarted) return;
    this.isStarted = true;
    this.currentState = this.application.current;
    this.application.subscribe((state) => this.handleNativeChange(state));
    log.info('AppLifecycle iniciado (listener nativo único)', { initialState: this.currentState });
    // The system can start the application behind another one, and reports no change then.
    if (isBackground(this.currentState)) this.enterBackground(this.currentState);
  }

  private handleNativeChange(state: ApplicationStateName): void {
    const prevState = this.currentState;
    if (state === prevState) return;
    this.currentState = state;
    if (isBackground(state)) {
      if (!isBackground(prevState)) this.enterBackground(prevState);
    } else if (state === 'active') {
      this.stopSustained();
      const backgroundDurationMs = this.inBackground.isRunning ? this.inBackground.elapsedMs : 0;
      this.inBackground.reset();
      this.emit({ phase: 'foreground', state, prevState, backgroundDurationMs });
      this.awaitEndOfExpected(RETURN_MS);
    }
  }

  private enterBackground(prevState: ApplicationStateName): void {
    this.inBackground.start();
    this.awaitEndOfExpected();
    this.emit({ phase: 'background', state: this.currentState, prevState, backgroundDurationMs: 0 });
    this.stopSustained();
    this.stopSustained = this.timers.after(SUSTAINED_BACKGROUND_MS, () => {
      if (isBackground(this.currentState)) this.emitSustained(prevState);
    });
  }

  private emitSustained(prevState: ApplicationStateName): void {
    const backgroundDurationMs = this.inBackground.elapsedMs;
    this.emit({ phase: 'sustained-background', state: this.currentState, prevState, backgroundDurationMs });
  }

  private emit(event: Omit<AppLifecycleEvent, 'isExpected'>): void {
    this.lastEvent = { ...event, isExpected: this.isExpectedBackground() };
    this.observers.tell(this.lastEvent);
  }
}

export const appLifecycle = new AppLifecycleManager();

export const {
  subscribe: subscribeAppLifecycle,
  getState: getAppState,
  isForeground,
  isExpectedBackground,
  markIntentionalSystemActivity,
  clearIntentionalSystemActivity,
} = appLifecycle;

export function subscribeSustainedBackground({
  onForeground,
  onSustainedBackground,
}: {
  onForeground?: () => void;
  onSustainedBackground?: () => void;
}): () => void {
  return subscribeAppLifecycle(({ phase }) => {
    if (phase === 'foreground') onForeground?.();
    if (phase === 'sustained-background') onSustainedBackground?.();
  });
}
