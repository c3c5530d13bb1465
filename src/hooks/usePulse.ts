import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';

import { HAS_NATIVE_ANIMATIONS } from '../platform/nativeAnimations';

export interface PulseOptions {
  min?: number;
  max?: number;
  /** Of one way, in milliseconds. */
  duration?: number;
  enabled?: boolean;
}

/** A number that swings between `min` and `max`, for an element's scale or opacity; 1 while disabled. */
export function usePulse({
  min = 0.92,
  max = 1.06,
  duration = 900,
  enabled = true,
}: PulseOptions = {}): Animated.Value {
  const [value] = useState(() => new Animated.Value(enabled ? min : 1));

  useEffect(() => {
    if (!enabled) {
      value.setValue(1);
      return;
    }
    const swingTo = (toValue: number) =>
      Animated.timing(value, {
        toValue,
        duration,
        easing: Easing.inOut(Easing.ease),
        useNativeDriver: HAS_NATIVE_ANIMATIONS,
      });
    // A reset would jump back to where the value stood at first, which isn't always `min`.
    const loop = Animated.loop(Animated.sequence([swingTo(max), swingTo(min)]), {
      resetBeforeIteration: false,
    });
    loop.start();
    return () => loop.stop();
  }, [value, min, max, duration, enabled]);

  return value;
}
