import { useEffect } from 'react';
import { create } from 'zustand';

/** How many controls the remote control can reach now. */
const useVisibleControls = create<{ count: number }>(() => ({ count: 0 }));

const count = (change: number) => useVisibleControls.setState((state) => ({ count: state.count + change }));

/** Counts the component that calls it among them. */
export function useAsVisibleControl(): void {
  useEffect(() => {
    count(1);
    return () => count(-1);
  }, []);
}

export const useHasVisibleControls = () => useVisibleControls((state) => state.count > 0);
