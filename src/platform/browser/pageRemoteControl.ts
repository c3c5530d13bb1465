import type { RemoteControl } from '../application';
import { remoteKeyOf, SYSTEM_KEYS } from './keyboard';

/** What the toolkit calls them when they are held. */
const HELD: Readonly<Partial<Record<string, string>>> = {
  up: 'longUp',
  down: 'longDown',
  left: 'longLeft',
  right: 'longRight',
  select: 'longSelect',
};

/** The keyboard in the place of a remote control. Like the toolkit, it tells of a press when the key is let go. */
export const pageRemoteControl: RemoteControl = {
  subscribe(listener) {
    let isHeld = false;
    const hold = ({ repeat }: KeyboardEvent) => {
      isHeld = repeat;
    };
    const release = (event: KeyboardEvent) => {
      const name = remoteKeyOf(event)?.keyName;
      if (name === undefined || SYSTEM_KEYS.includes(name)) return;
      listener((isHeld && HELD[name]) || name);
    };
    // The drawing library keeps the going down of some keys to itself.
    window.addEventListener('keydown', hold, { capture: true });
    window.addEventListener('keyup', release);
    return () => {
      window.removeEventListener('keydown', hold, { capture: true });
      window.removeEventListener('keyup', release);
    };
  },
};
