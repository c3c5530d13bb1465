import type { TvState } from '../../../constants/events';
import { uptimeMs } from '../../../lib/Stopwatch';
import { holdsLogin } from '../login/session';
import type { TVStoreApi, TVStoreState } from '../state';

/** A connection that has held for so long is a good one. */
const STABLE_AFTER_MS = 5_000;

export type ConnectionState = 'disconnected' | 'reconnecting' | 'connecting' | 'connected' | 'stable';
export type TVSystemState = Exclude<TvState, 'connecting'> | 'generating_code';

/** How the connection, the login and the pairing stand, in a few words. */
export function getSystemStatus(state: TVStoreState) {
  const connectionState = connectionStateOf(state);
  const systemState = tvSystemState(state);
  const isOperational = connectionState === 'stable' && holdsLogin(state);
  return {
    connectionState,
    authenticationState: holdsLogin(state) ? 'authenticated' : 'unauthenticated',
    tvSystemState: systemState,
    connectionHealth: {
      connectionStable: connectionState === 'stable',
      reconnectAttempts: state.reconnectAttempts,
      lastError: state.error,
    },
    isOperational,
    readyForPairing: state.connected,
    canPlayMedia: isOperational && (systemState === 'paired' || systemState === 'playing'),
    requiresAction: actionFor(connectionState, systemState),
  } as const;
}

export function forceReconnect(store: TVStoreApi): void {
  store.getState().requestReconnect('connection_handling_force_reconnect', {
    forceDisconnect: true,
    cooldownMs: 500,
  });
}

export function tvSystemState({ tvState, pairingCode }: TVStoreState): TVSystemState {
  if (tvState !== 'connecting') return tvState;
  return pairingCode ? 'waiting_pairing' : 'generating_code';
}

function connectionStateOf(state: TVStoreState): ConnectionState {
  if (state.connected) return uptimeMs() - state._connectedAt < STABLE_AFTER_MS ? 'connected' : 'stable';
  if (!state.connecting) return 'disconnected';
  return state.reconnectAttempts > 0 ? 'reconnecting' : 'connecting';
}

function actionFor(connection: ConnectionState, system: TVSystemState): string | null {
  if (connection === 'disconnected') return 'Aguardando reconexão';
  return system === 'error' ? 'Reiniciar aplicação' : null;
}
