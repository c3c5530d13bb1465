/*
 * Keeps the shown pairing code and its countdown in step with the socket service, and replaces the
 * code when it runs out. Once a second a tick reads the service's code, writes the store if
 * something visible changed, and on expiry starts a regeneration. Failed regenerations are spaced
 * by growing pauses and then by a long cooldown, with the state for this held in the module. The
 * ticker ends itself at the first tick that finds the screen authenticated.
 */
import { computeBackoffDelay } from '../../../../lib/computeBackoffDelay';
import { errorText } from '../../../../lib/errorText';
import { getLogger } from '../../../../services/logging/getLogger';
import type { GetTVStore, PairingCodeMetadata, SetTVStore } from '../../state';
import { stopTimers } from '../../stopTimers';
import { buildPairingCodeMetadata } from './pairingCodeMetadata';
import { requestPairingCode } from './requestPairingCode';

const log = getLogger('tv-store');

const TICK_MS = 1000;
const MOST_FAILURES = 5;
const BACKOFF = { baseMs: 5_000, maxMs: 30_000 };
const COOLDOWN_MS = 60_000;

const AT_REST = {
  isRegenerating: false,
  consecutiveAttempts: 0,
  nextAllowedAttemptTime: 0,
  inCooldown: false,
};

/** Keeps an expired code from being asked for without end. One for the process, whichever ticker runs. */
const regeneration = { ...AT_REST };

export function resetRegenState(): void {
  Object.assign(regeneration, AT_REST);
}

/** The function that starts the countdown of the shown code, in place of one that runs. */
export function createStartPairingMetadataTicker(set: SetTVStore, get: GetTVStore): () => void {
  return () => {
    // The old interval has to go before its handle in the store is overwritten, or nothing could
    // stop it any more.
    stopTimers(set, get, '_pairingMetadataInterval');
    set({ _pairingMetadataInterval: setInterval(() => tick(set, get), TICK_MS) });
  };
}

function tick(set: SetTVStore, get: GetTVStore): void {
  const state = get();
  const service = state._webSocketService;
  // Pairing can come by several roads, so the ticker looks for it itself. Attempts and pauses are
  // forgotten too, and a later unpaired phase starts without them.
  if (state.authenticated) {
    stopTimers(set, get, '_pairingMetadataInterval');
    set({ pairingCodeMetadata: null });
    service?.stopCodeRefresh();
    resetRegenState();
    return;
  }
  if (!service) return;

  const { code, lastAttemptTime, isGenerating } = service.getPairingCodeState();
  const shown = state.pairingCodeMetadata;
  // With no code there is nothing to count down, but the pairingCode in the store is left as it
  // is.
  if (!code || !lastAttemptTime) {
    if (shown) set({ pairingCodeMetadata: null });
    return;
  }
  const built = buildPairingCodeMetadata(code, lastAttemptTime);
  // A code that the server pushed after the manager got its own is the one to show.
  const isStoreNewer = state.pairingCode !== '' && shown !== null && shown.createdAt > lastAttemptTime;
  // Once the countdown stands at 0 nothing differs from tick to tick, so observers are not called
  // every second while a new code is awaited.
  if (!shown || looksDifferent(shown, built)) {
    const pairingCode = isStoreNewer ? state.pairingCode : code;
    set({ pairingCode, pairingCodeMetadata: { ...built, code: pairingCode } });
  }
  // An expired code comes by here at every tick, so it is up to regenerate to turn down the calls
  // that come too early.
  if (built.isExpired && state.connected && !isGenerating) void regenerate(set, get);
}

function looksDifferent(a: PairingCodeMetadata, b: PairingCodeMetadata): boolean {
  return (
    a.code !== b.code ||
    a.timeRemaining !== b.timeRemaining ||
    a.isExpired !== b.isExpired ||
    a.createdAt !== b.createdAt
  );
}

async function regenerate(set: SetTVStore, get: GetTVStore): Promise<void> {
  const now = Date.now();
  // A request may take up to 30 s, during which many ticks call this; the flag lets just one run
  // at a time.
  if (regeneration.isRegenerating || now < regeneration.nextAllowedAttemptTime) return;
  // Getting past the time check means that the cooldown is over, so five new attempts are granted.
  if (regeneration.inCooldown) {
    regeneration.inCooldown = false;
    regeneration.consecutiveAttempts = 0;
  }
  // The fifth failure still gets its normal pause. The first tick after it lands here, asks for
  // nothing and begins the cooldown.
  if (regeneration.consecutiveAttempts >= MOST_FAILURES) {
    log.warn('Máximo de tentativas de regeneração atingido - entrando em cooldown');
    regeneration.inCooldown = true;
    regeneration.nextAllowedAttemptTime = now + COOLDOWN_MS;
    return;
  }
  regeneration.isRegenerating = true;
  try {
    const pairingCode = await requestPairingCode(get);
    // The screen was paired meanwhile, so the store must not get a code; the finally block still
    // frees the flag.
    if (!pairingCode) return;
    set({ pairingCode });
    regeneration.consecutiveAttempts = 0;
    regeneration.nextAllowedAttemptTime = 0;
    log.info('Código regenerado com sucesso');
  } catch (error) {
    const attempt = regeneration.consecutiveAttempts + 1;
    const delayMs = computeBackoffDelay({ attempt, ...BACKOFF });
    regeneration.consecutiveAttempts = attempt;
    // The pause counts from the start of the attempt: the first one that fails allows the next 5 s
    // after it began.
    regeneration.nextAllowedAttemptTime = now + delayMs;
    log.warn('Falha ao regenerar código ao expirar', {
      attempt,
      retryInSeconds: delayMs / 1000,
      error: errorText(error),
    });
  } finally {
    regeneration.isRegenerating = false;
  }
}
