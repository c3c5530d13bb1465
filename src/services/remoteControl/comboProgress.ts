import { create } from 'zustand';

export interface ComboProgress {
  id: string;
  /** What the sequence does. */
  label: string;
  progress: number;
  total: number;
}

interface Progress {
  combos: readonly ComboProgress[];
  /** Buttons stand where it is told otherwise. */
  isTopTaken: boolean;
}

/** How far each hidden sequence has been typed. */
export const useComboProgress = create<Progress>(() => ({ combos: [], isTopTaken: false }));
