import type { TVStoreApi } from './state';

type TimerField =
  '_loginRecheckTimer' | '_mediaSyncInterval' | '_priceTableFetchTimeout' | '_streamingModeTimeout';

/** Ends timers that the store holds, and forgets them. */
export function stopTimers(store: TVStoreApi, ...fields: TimerField[]): void {
  const state = store.getState();
  for (const field of fields) {
    const timer = state[field];
    if (!timer) continue;
    // Ends intervals as well.
    clearTimeout(timer);
    store.setState({ [field]: null });
  }
}
