import { guardedSync } from '../../lib/guarded';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type Device, type RemoteKey } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('remote-control');

export interface KeyListener {
  /** Those that it wants to hear, asked at each press; all of them when absent. */
  readonly keys?: readonly RemoteKey[] | undefined;
  /** While it listens, no key may stand in the log: digits can belong to a password. */
  readonly hidesKeys?: boolean;
  /** Tells whether it has used the press. */
  onPress(key: RemoteKey): boolean;
}

/** Hands each press of the remote control from listener to listener, the newest first, until one uses it. */
export class KeyStack {
  readonly sinceLastPress = new Stopwatch();
  private listeners: readonly { listener: KeyListener }[] = [];

  constructor(private readonly platform: Pick<Device, 'remoteControl' | 'nativeServices'> = device) {}

  /** From now on Back belongs to the player, also when nobody uses it: it must never end up behind the home screen. */
  start(): void {
    this.platform.remoteControl.subscribe((key) => this.press(key));
    // The package's key service tells of every press again. Only those that it has swallowed come from nowhere else.
    this.platform.nativeServices.on('onTVKeyEvent', ({ keyName, action, isBlocked }) => {
      if (isBlocked && action === 'down') this.press(keyName);
    });
  }

  /** With `isLast` it hears only what no other uses, however late it joins. Returns the way to leave. */
  join(listener: KeyListener, { isLast = false } = {}): () => void {
    const place = { listener };
    this.listeners = isLast ? [...this.listeners, place] : [place, ...this.listeners];
    return () => {
      this.listeners = this.listeners.filter((each) => each !== place);
    };
  }

  get hidesKeys(): boolean {
    return this.listeners.some(({ listener }) => listener.hidesKeys === true);
  }

  private press(key: RemoteKey): void {
    this.sinceLastPress.start();
    this.listeners.some(
      ({ listener }) =>
        (listener.keys?.includes(key) ?? true) &&
        guardedSync(log.error, 'Falha ao tratar uma tecla', () => listener.onPress(key)),
    );
  }
}

export const keyStack = new KeyStack();
