/** "active", "background", "inactive", or whatever else the system says. */
export type ApplicationStateName = string;

export interface ApplicationState {
  readonly current: ApplicationStateName;
  subscribe(listener: (state: ApplicationStateName) => void): () => void;
}

/** They run on while something lies in front of the player, where the ordinary timers stand still. */
export interface SteadyTimers {
  /** Both return the way to stop. */
  after(ms: number, ring: () => void): () => void;
  every(ms: number, ring: () => void): () => void;
}

export interface GlobalErrors {
  /**
   * The handler takes the place of the one before, which it is given to call in turn. That ends the logic for good when it
   * is told that the error is fatal.
   */
  handleUncaught(
    handler: (error: unknown, isFatal: boolean, previous: (isFatal: boolean) => void) => void,
  ): void;
  onUnhandledRejection(listener: (reason: unknown) => void): () => void;
}

export interface KeepAwake {
  /** Does nothing under a tag that is held, also when the system has forgotten it. */
  acquire(tag: string): Promise<void>;
  release(tag: string): Promise<void>;
}

/** The system's own splash picture. */
export interface Splash {
  hold(): Promise<void>;
  hide(): Promise<void>;
}

export type PermissionAnswer = 'granted' | 'denied' | 'never_ask_again';

export interface PermissionRationale {
  title: string;
  message: string;
  buttonPositive: string;
  buttonNegative: string;
  buttonNeutral: string;
}

export interface Permissions {
  hasFineLocation(): Promise<boolean>;
  requestFineLocation(rationale: PermissionRationale): Promise<PermissionAnswer>;
}

/** Leaving the application for a screen of the system. */
export interface Intents {
  /** Null where the device isn't an Android one. */
  readonly androidApiLevel: number | null;
  /** May throw. The system can refuse without a word. */
  openApplication(packageId: string): void;
  /**
   * Settles when the visit ends, however long it lasts. Rejects when there is no such screen, or another visit lasts: so it
   * does for good after one whose flags asked for a task of its own, since the end of that can be lost.
   */
  startActivity(action: string, options?: { flags?: number }): Promise<void>;
  sendIntent(action: string): Promise<void>;
  openOwnSettings(): Promise<void>;
}

/** A held key counts as another one: "longLeft" and so on. */
export type RemoteKey =
  | 'up'
  | 'down'
  | 'left'
  | 'right'
  | 'select'
  | 'back'
  | 'menu'
  | 'playPause'
  | 'rewind'
  | 'fastForward'
  | (string & {});

export interface RemoteControl {
  /** One call for each press, at its release. While somebody listens, Back doesn't leave the player. */
  subscribe(listener: (key: RemoteKey) => void): () => void;
}
