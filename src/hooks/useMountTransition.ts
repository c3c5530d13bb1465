/*
 * Animates `progress` towards 1 or 0 as `visible` changes and tells whether the view must still be
 * drawn. Once a fade-in has ended, `hasAppeared` keeps the view drawn after `visible` turns false,
 * until the fade-out ends.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';

import { HAS_NATIVE_ANIMATIONS } from '../platform/nativeAnimations';

/** Fades a view in and out; it is drawn until it has faded. */
export function useMountTransition(visible: boolean, duration = 220) {
  const [progress] = useState(() => new Animated.Value(0));
  const [hasAppeared, setHasAppeared] = useState(false);

  useEffect(() => {
    const move = Animated.timing(progress, {
      toValue: visible ? 1 : 0,
      duration,
      easing: visible ? Easing.out(Easing.cubic) : Easing.in(Easing.cubic),
      useNativeDriver: HAS_NATIVE_ANIMATIONS,
    });
    move.start(({ finished }) => {
      // A move that is stopped, as when `visible` flips midway, reports `finished` as false and
      // must not set the flag.
      if (finished) setHasAppeared(visible);
    });
    return () => move.stop();
  }, [progress, visible, duration]);

  return { shouldRender: visible || hasAppeared, progress };
}
