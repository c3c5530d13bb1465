import { useEffect } from 'react';

import { keyStack, type KeyListener } from '../services/remoteControl/KeyStack';
import { useLatest } from './useLatest';

/** Hears the remote control while it is active, before everybody who began earlier. */
export function useRemoteKeys(listener: KeyListener, isActive = true): void {
  const latest = useLatest(listener);
  useEffect(() => {
    if (!isActive) return undefined;
    return keyStack.join({
      get keys() {
        return latest.current.keys;
      },
      get hidesKeys() {
        return latest.current.hidesKeys ?? false;
      },
      onPress: (key) => latest.current.onPress(key),
    });
  }, [isActive, latest]);
}
