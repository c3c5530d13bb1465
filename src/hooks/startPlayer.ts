import { device } from '../platform';
import { collectDeviceInfoForBackend } from '../services/device/deviceInfo';
import { getLogger } from '../services/logging/getLogger';
import { initLogContext } from '../services/logging/logContext';
import {
  configurePairingHistoryProvider,
  shouldConnectToBackend,
  useLocalModeStore,
} from '../stores/localModeStore';
import { useTVStore } from '../stores/tv/tvStore';

const log = getLogger('initialization');

/** Brings a fresh start to a connected screen; returns the way to stop following the device and the mode. */
export function startPlayer(): () => void {
  configurePairingHistoryProvider(() => {
    const { authenticated, userId, token } = useTVStore.getState();
    return { authenticated, userId, token };
  });
  void connectScreen();

  const stopFollowing = [
    device.applicationState.subscribe((state) =>
      useTVStore.getState()._webSocketService?.handleAppStateChange(state),
    ),
    connectWhenTheModeAllows(),
  ];
  return () => stopFollowing.forEach((stop) => stop());
}

async function connectScreen(): Promise<void> {
  void initLogContext();
  // The stored login first: a screen that has one belongs to an account, also when no mode was ever chosen.
  await useTVStore.getState().loadPersistedAuthData();
  await useLocalModeStore.getState().hydrate();
  // There is nothing to choose from yet: a new screen pairs with an account.
  if (useLocalModeStore.getState().mode === 'unset') useLocalModeStore.setState({ mode: 'account' });

  await useTVStore.getState().initialize(collectDeviceInfoForBackend());
  useTVStore.getState().connect();
  log.info('Inicialização completa');
}

/** Nobody else asks for a connection when the screen, already running, is given to an account. */
function connectWhenTheModeAllows(): () => void {
  let wasAllowed = shouldConnectToBackend();
  return useLocalModeStore.subscribe(() => {
    const isAllowed = shouldConnectToBackend();
    const tv = useTVStore.getState();
    if (isAllowed && !wasAllowed && tv._webSocketService) {
      tv.requestReconnect('app_mode_account', { immediate: true });
    }
    wasAllowed = isAllowed;
  });
}
