import { useEffect, useState } from 'react';

/** True once the flag has been true for so long without a break, so that a short trouble shows nothing. */
export function useDelayedFlag(flag: boolean, delayMs = 2500): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!flag) return undefined;
    const timer = setTimeout(() => setHasLasted(true), delayMs);
    return () => {
      clearTimeout(timer);
      setHasLasted(false);
    };
  }, [flag, delayMs]);
  return flag && hasLasted;
}
