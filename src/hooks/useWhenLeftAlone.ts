import { useEffect, useState } from 'react';

import { useEventCallback } from './useEventCallback';
import { useRemoteKeys } from './useRemoteKeys';

/** Calls back once nobody has pressed a key for this long. */
export function useWhenLeftAlone(ms: number, onLeftAlone: () => void, isActive = true): void {
  const [presses, setPresses] = useState(0);
  const handleLeftAlone = useEventCallback(onLeftAlone);
  const onPress = () => {
    setPresses((count) => count + 1);
    return false;
  };
  useRemoteKeys({ onPress }, isActive);
  useEffect(() => {
    if (!isActive) return undefined;
    const timer = setTimeout(handleLeftAlone, ms);
    return () => clearTimeout(timer);
  }, [presses, ms, isActive, handleLeftAlone]);
}
