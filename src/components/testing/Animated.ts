/** React Native's animations, each at its end as soon as it starts. What goes on for ever stays at its beginning. */
import type { Animated as Real } from 'react-native';

/**
 * Nodes hold no running time: a value is worked out whenever somebody calls `read`. An
 * interpolation keeps its source and asks it each time, so it follows a later `setValue`, also
 * through a chain of interpolations. Animations act on a `Value` directly, within the call to
 * `start`.
 */
export abstract class AnimatedNode {
  abstract read(): number | string;

  interpolate({ inputRange, outputRange }: Real.InterpolationConfigType): AnimatedNode {
    return new Interpolation(this, inputRange, outputRange);
  }
}

class Interpolation extends AnimatedNode {
  constructor(
    private readonly source: AnimatedNode,
    private readonly from: readonly number[],
    private readonly to: readonly (number | string)[],
  ) {
    super();
  }

  /**
   * Uses the first two entries of each range and doesn't clamp: from [0, 1] to [8, 0], a source of
   * 0.25 gives 8 + 0.25 * -8 = 6. Strings can't be reckoned with, so they give the end, whatever
   * the source says.
   */
  read() {
    const [first = 0, last = 1] = this.from;
    const [start = 0, end = 0] = this.to;
    if (typeof start === 'string' || typeof end === 'string') return end;
    return start + ((Number(this.source.read()) - first) / (last - first)) * (end - start);
  }
}

export class Value extends AnimatedNode {
  constructor(private value: number) {
    super();
  }

  read() {
    return this.value;
  }

  setValue(value: number) {
    this.value = value;
  }
}

interface Animation {
  start: (onEnd?: (result: { finished: boolean }) => void) => void;
  stop: () => void;
}

/**
 * `onEnd` runs before `start` returns, so code after `start` already sees the end.
 */
const animation = (run: () => void): Animation => ({
  start(onEnd) {
    run();
    onEnd?.({ finished: true });
  },
  stop: () => undefined,
});

export const timing = (value: Value, { toValue }: { toValue: number }) =>
  animation(() => value.setValue(toValue));
export const delay = () => animation(() => undefined);
/**
 * The parts run in order, and the last write stays: to 1, a delay, then to 0 leaves 0.
 */
export const sequence = (parts: readonly Animation[]) =>
  animation(() => parts.forEach((part) => part.start()));
/**
 * Neither runs its parts nor calls `onEnd`, since an endless loop has no end to report.
 */
export const loop = (): Animation => ({ start: () => undefined, stop: () => undefined });
