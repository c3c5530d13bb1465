import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Lets timers and listeners that outlive a rendering see the values of the newest one. */
export function useLatest<T>(value: T): RefObject<T> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
