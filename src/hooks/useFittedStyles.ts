import { useMemo } from 'react';
import { useWindowDimensions } from 'react-native';

/** Turns a length of the design into one of the window. */
export type Fit = (designed: number) => number;

/** The smallest window, lying or upright, that a screen's design must fit into. */
const DESIGNED_SHORTER_SIDE = 1080;
const DESIGNED_LONGER_SIDE = 1280;

/**
 * What a component draws with, fitted to the window: `create` gets lengths as they are on a Full HD screen, lying or
 * upright. It must be the same function each time.
 */
export function useFittedStyles<T>(create: (fit: Fit) => T): T {
  const { width, height } = useWindowDimensions();
  const scale = Math.min(
    Math.min(width, height) / DESIGNED_SHORTER_SIDE,
    Math.max(width, height) / DESIGNED_LONGER_SIDE,
  );
  return useMemo(() => create((designed) => designed * scale), [create, scale]);
}
