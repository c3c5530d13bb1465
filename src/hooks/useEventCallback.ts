import { useCallback } from 'react';

import { useLatest } from './useLatest';

/** One function for the life of the component, which always does what the newest rendering means. */
export function useEventCallback<Arguments extends unknown[], Result>(
  callback: (...args: Arguments) => Result,
): (...args: Arguments) => Result {
  const latest = useLatest(callback);
  return useCallback((...args: Arguments) => latest.current(...args), [latest]);
}
