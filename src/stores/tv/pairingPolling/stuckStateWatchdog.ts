import { TV_STATES } from '../../../constants/events';
import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../../services/logging/getLogger';
import type { GetTVStore, SetTVStore, Timer } from '../state';
import { performFactoryReset } from '../tvResetService';
import { isPostOTAGracePeriodActive, postOTABootAgeMs } from './postOTAGrace';

const log = getLogger('pairing-polling');

const DELAYS_MS = {
  usual: { reconnect: 30_000, escalate: 60_000 },
  postOTA: { reconnect: 120_000, escalate: 300_000 },
};

let reconnectTimer: Timer | undefined;
let escalationTimer: Timer | undefined;

/** Watches that a pairing arrives at a working screen: else it reconnects it, and at last resets it. */
export function startStuckStateWatchdog(set: SetTVStore, get: GetTVStore): void {
  clearStuckStateWatchdog();
  const isInGracePeriod = isPostOTAGracePeriodActive();
  const delays = isInGracePeriod ? DELAYS_MS.postOTA : DELAYS_MS.usual;
  const bootAge = postOTABootAgeMs();
  log.info('Watchdog de estado preso iniciado', {
    reconnectDelayMs: delays.reconnect,
    escalationDelayMs: delays.escalate,
    isInGracePeriod,
    postOTABootAgeS: bootAge === null ? null : Math.round(bootAge / 1000),
  });

  reconnectTimer = setTimeout(() => {
    if (!isStuck(get)) {
      log.debug('Watchdog: estado saudável');
      clearStuckStateWatchdog();
      return;
    }
    log.warn('Estado preso detectado — solicitando reconexão', { tvState: get().tvState });
    reconnect(get, 'stuck_state_watchdog');
  }, delays.reconnect);

  escalationTimer = setTimeout(() => {
    clearStuckStateWatchdog();
    if (!isStuck(get)) return;
    if (isPostOTAGracePeriodActive()) {
      log.warn('Escalação do watchdog durante grace period pós-OTA — reconectando em vez de factory reset');
      reconnect(get, 'stuck_state_watchdog_post_ota_escalation');
      return;
    }
    log.error('Ainda preso após escalação — executando factory reset', { tvState: get().tvState });
    performFactoryReset(set, get, { reason: 'stuck_state_escalation' }).catch((error: unknown) =>
      log.error('Falha ao executar factory reset do watchdog', { error: errorText(error) }),
    );
  }, delays.escalate);
}

export function clearStuckStateWatchdog(): void {
  clearTimeout(reconnectTimer);
  clearTimeout(escalationTimer);
}

/** Opening a connection is what puts the state right, so one that is open has to end first. */
function reconnect(get: GetTVStore, reason: string): void {
  get().requestReconnect(reason, { forceDisconnect: true });
}

function isStuck(get: GetTVStore): boolean {
  const { authenticated, tvState } = get();
  return authenticated && tvState !== TV_STATES.PAIRED && tvState !== TV_STATES.PLAYING;
}
