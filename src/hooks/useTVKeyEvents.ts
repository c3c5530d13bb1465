import { useEffect } from 'react';

import {
  isKeyServiceAvailable,
  keyBlocking,
  type KeyEventOptions,
  listenToKeyEvents,
} from '../services/remoteControl/tvKeyEvents';
import { useLatest } from './useLatest';

/** Hears the keys as the package's key service tells of them, also those that it keeps from the television. */
export function useTVKeyEvents({ onKeyEvent, onlyKeyDown = true, filterKeys }: KeyEventOptions) {
  const latest = useLatest({ onKeyEvent, filterKeys });
  useEffect(
    () =>
      listenToKeyEvents({
        onlyKeyDown,
        get onKeyEvent() {
          return latest.current.onKeyEvent;
        },
        get filterKeys() {
          return latest.current.filterKeys;
        },
      }),
    [onlyKeyDown, latest],
  );
  return { isAvailable: isKeyServiceAvailable(), ...keyBlocking };
}
