import { useEffect } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { tvSystemState } from '../../stores/tv/connection/getSystemStatus';
import type { TVStoreState } from '../../stores/tv/state';
import { selectConnected, useTVStore } from '../../stores/tv/tvStore';

const log = getLogger('connection');

/** Has the log tell the story of the screen's connection, login and pairing in a few words. */
export function useConnectionHandling(): void {
  useEffect(() => {
    const leave = [
      useTVStore.subscribe(selectConnected, tellConnection),
      follow('CONNECTION_STATE_UPDATE', ({ connected }) => (connected ? 'connected' : 'disconnected')),
      follow('AUTH_STATE_UPDATE', ({ authenticated }) =>
        authenticated ? 'authenticated' : 'unauthenticated',
      ),
      follow('TV_SYSTEM_STATE_UPDATE', tvSystemState),
    ];
    return () => leave.forEach((stop) => stop());
  }, []);
}

function follow(message: string, derive: (state: TVStoreState) => string): () => void {
  return useTVStore.subscribe(derive, (to, from) => log.info(message, { from, to }));
}

function tellConnection(isConnected: boolean): void {
  const { authenticated, tvState, pairingCode, userId } = useTVStore.getState();
  if (isConnected) {
    log.info('WEBSOCKET_RECONNECTION', { authenticated, tvState, hasUserId: Boolean(userId) });
    log.info(authenticated ? 'RECONNECT_WITH_AUTH' : 'RECONNECT_NO_AUTH');
    return;
  }
  log.info('WEBSOCKET_DISCONNECTION', { authenticated, tvState, hasPairingCode: Boolean(pairingCode) });
  log.info(
    authenticated
      ? 'Mantendo autenticação durante desconexão temporária'
      : 'Preservando código durante desconexão – não autenticado',
  );
}
