import { create } from 'zustand';

export interface ComboProgress {
  id: string;
  /** What the sequence does. */
  label: string;
  progress: number;
  total: number;
}

/** How far each hidden sequence has been typed. */
export const useComboProgress = create<{ combos: readonly ComboProgress[] }>(() => ({ combos: [] }));
