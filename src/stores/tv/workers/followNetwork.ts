import { Stopwatch, uptimeMs } from '../../../lib/Stopwatch';
import { getLogger } from '../../../services/logging/getLogger';
import { screen } from '../../../services/screen';
import { useNetworkStatusStore } from '../../../services/network/networkStatus';
import type { TVStoreApi } from '../state';

const log = getLogger('network-reconnect');

const SETTLE_MS = 1_500;
/** The device only guesses at the internet, and some guess anew every minute. The heartbeat finds dead links too. */
const FORCED_PAUSE_MS = 600_000;

/** When the internet comes back, a connection that seems to stand may be a dead one of before. */
export function followNetwork(store: TVStoreApi): void {
  /** In uptime. An internet that is there from the start doesn't come back. */
  let lostAt: number | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const sinceForced = new Stopwatch();

  const reconnect = (before: number) => {
    lostAt = null;
    const { connected, _connectedAt, immediateReconnect, requestReconnect } = store.getState();
    if (!connected) {
      log.info('Executando reconexão imediata do WebSocket');
      immediateReconnect();
      return;
    }
    const isFresh = _connectedAt > before;
    // A new connection would also bring a new code, while the owner types this one.
    if (isFresh || screen.awaitsPairing || sinceForced.isWithin(FORCED_PAUSE_MS)) return;
    log.info('WebSocket aparentemente conectado após restauração de rede — forçando reconnect');
    sinceForced.start();
    requestReconnect('network_restored_force', { forceDisconnect: true });
  };

  useNetworkStatusStore.subscribe(
    ({ isInternetReachable }) => isInternetReachable,
    (isReachable, wasReachable) => {
      clearTimeout(timer);
      if (isReachable) {
        if (lostAt === null) return;
        const before = lostAt;
        log.info('Conectividade restaurada - iniciando reconexão', { wasReachable, isReachable });
        timer = setTimeout(() => reconnect(before), SETTLE_MS);
        return;
      }
      if (isReachable === false) log.warn('Dispositivo ficou offline');
      if (isReachable === false || wasReachable) lostAt ??= uptimeMs();
    },
  );
}
