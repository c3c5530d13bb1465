import type { GetTVStore, SetTVStore } from './state';

type TimerField =
  '_pairingMetadataInterval' | '_mediaSyncInterval' | '_priceTableFetchTimeout' | '_streamingModeTimeout';

/** Ends timers that the store holds, and forgets them. */
export function stopTimers(set: SetTVStore, get: GetTVStore, ...fields: TimerField[]): void {
  const state = get();
  for (const field of fields) {
    const timer = state[field];
    if (!timer) continue;
    // Ends intervals as well.
    clearTimeout(timer);
    set({ [field]: null });
  }
}
