/*
 * Picks one table of a list at a time, leaving the index, the timer and the pause to `useTurns`.
 * The index is a place in the list, not a table's id, so a reordered list can show another table
 * at once.
 */
import type { PriceTableRecord } from '../../services/http/httpService';
import { useTurns } from './useTurns';

interface RotationOptions {
  tables: readonly PriceTableRecord[];
  intervalMs?: number;
  enabled?: boolean;
}

/** Turns over several whole price tables. */
export function usePriceTableRotation({ tables, intervalMs = 15_000, enabled = true }: RotationOptions) {
  const { index, goTo, next, previous, isPaused, setPaused } = useTurns(tables.length, intervalMs, enabled);
  return {
    currentTable: tables[index] ?? null,
    currentIndex: index,
    totalTables: tables.length,
    nextTable: next,
    goToNext: next,
    previousTable: previous,
    goToPrevious: previous,
    goToTable: goTo,
    goToIndex: goTo,
    isPaused,
    pause: () => setPaused(true),
    resume: () => setPaused(false),
    // Flips the state as last drawn, so two calls before the next rendering count as one.
    togglePause: () => setPaused(!isPaused),
  };
}
