import { shouldConnectToBackend, useLocalModeStore } from '../../localModeStore';
import type { TVStoreApi } from '../state';

/** Nobody else opens or closes the connection when a running screen is given to an account, or taken from it. */
export function followAppMode(store: TVStoreApi): void {
  let wasAllowed = shouldConnectToBackend();
  useLocalModeStore.subscribe(() => {
    const isAllowed = shouldConnectToBackend();
    if (isAllowed === wasAllowed) return;
    wasAllowed = isAllowed;
    if (isAllowed) store.getState().requestReconnect('app_mode_account');
    else store.getState().disconnect();
  });
}
