import { shouldConnectToBackend, useLocalModeStore } from '../../localModeStore';
import type { TVStoreApi } from '../state';

/** Nobody else opens or closes the connection when a running screen is given to an account, or taken from it. */
export function followAppMode(store: TVStoreApi): void {
  let isAllowed = false;
  const look = () => {
    const wasAllowed = isAllowed;
    isAllowed = shouldConnectToBackend();
    if (isAllowed === wasAllowed) return;
    const { _webSocketService: service, requestReconnect, disconnect } = store.getState();
    if (!isAllowed) disconnect();
    else if (!service?.hasReconnectScheduled()) requestReconnect('app_mode_account');
  };
  useLocalModeStore.subscribe(look);
  // On a slow disk the choice may have become known since the start tried to connect without it.
  look();
}
