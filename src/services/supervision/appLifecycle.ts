import { errorText } from '../../lib/errorText';
import { Listeners } from '../../lib/Listeners';
import { Stopwatch } from '../../lib/Stopwatch';
import { type ApplicationState, type ApplicationStateName, device } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('app-lifecycle');

/** A shorter stay in the background, such as behind a system message, is none. */
export const SUSTAINED_BACKGROUND_MS = 700;

export interface AppLifecycleEvent {
  phase: 'foreground' | 'background' | 'sustained-background';
  state: ApplicationStateName;
  prevState: ApplicationStateName;
  backgroundDurationMs: number;
}

type Observer = (event: AppLifecycleEvent) => void;

const isBackground = (state: ApplicationStateName) => state === 'background' || state === 'inactive';

/** Follows the application into the background and back, for everybody who has to stop and go on with it. */
export class AppLifecycleManager {
  private isStarted = false;
  private currentState: ApplicationStateName;
  private readonly inBackground = new Stopwatch();
  private sustainedTimer: ReturnType<typeof setTimeout> | undefined;
  /** What a subscriber that joins in the middle of a stay in the background has missed. */
  private lastEvent: AppLifecycleEvent | null = null;
  private readonly observers = new Listeners<[AppLifecycleEvent]>((error) =>
    log.error('Observer de AppLifecycle lançou — isolado', {
      error: errorText(error),
      phase: this.lastEvent?.phase,
    }),
  );

  constructor(private readonly application: ApplicationState = device.applicationState) {
    this.currentState = application.current;
  }

  readonly subscribe = (observer: Observer): (() => void) => {
    this.start();
    const leave = this.observers.add(observer);
    if (this.lastEvent && this.lastEvent.phase !== 'foreground') observer(this.lastEvent);
    return leave;
  };

  readonly isForeground = (): boolean =>
    (this.isStarted ? this.currentState : this.application.current) === 'active';

  private start(): void {
    if (this.isStarted) return;
    this.isStarted = true;
    this.currentState = this.application.current;
    this.application.subscribe((state) => this.change(state));
    log.info('AppLifecycle iniciado (listener nativo único)', { initialState: this.currentState });
    // The system can start the application behind another one, and reports no change then.
    if (isBackground(this.currentState)) this.enterBackground(this.currentState);
  }

  private change(state: ApplicationStateName): void {
    const prevState = this.currentState;
    if (state === prevState) return;
    this.currentState = state;
    if (isBackground(state)) {
      if (!isBackground(prevState)) this.enterBackground(prevState);
    } else if (state === 'active') {
      clearTimeout(this.sustainedTimer);
      const backgroundDurationMs = this.inBackground.isRunning ? this.inBackground.elapsedMs : 0;
      this.inBackground.reset();
      this.emit({ phase: 'foreground', state, prevState, backgroundDurationMs });
    }
  }

  private enterBackground(prevState: ApplicationStateName): void {
    this.inBackground.start();
    this.emit({ phase: 'background', state: this.currentState, prevState, backgroundDurationMs: 0 });
    clearTimeout(this.sustainedTimer);
    this.sustainedTimer = setTimeout(() => {
      if (!isBackground(this.currentState)) return;
      const backgroundDurationMs = this.inBackground.elapsedMs;
      this.emit({ phase: 'sustained-background', state: this.currentState, prevState, backgroundDurationMs });
    }, SUSTAINED_BACKGROUND_MS);
  }

  private emit(event: AppLifecycleEvent): void {
    this.lastEvent = event;
    this.observers.tell(event);
  }
}

const manager = new AppLifecycleManager();

export const { subscribe: subscribeAppLifecycle, isForeground } = manager;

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
