import { useEffect, useState } from 'react';
import { Animated, type EasingFunction } from 'react-native';

import { HAS_NATIVE_ANIMATIONS } from '../platform/nativeAnimations';

/** A number that starts at `target` and moves to each new one in `duration` milliseconds. */
export function useGlide(target: number, duration: number, easing?: EasingFunction): Animated.Value {
  const [value] = useState(() => new Animated.Value(target));

  useEffect(() => {
    const move = Animated.timing(value, {
      toValue: target,
      duration,
      ...(easing && { easing }),
      useNativeDriver: HAS_NATIVE_ANIMATIONS,
    });
    move.start();
    return () => move.stop();
  }, [value, target, duration, easing]);

  return value;
}
