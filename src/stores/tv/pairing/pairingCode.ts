/** The one way to put a pairing code on the screen, and to get one from the server. */
import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { errorText } from '../../../lib/errorText';
import { failAfter } from '../../../lib/failAfter';
import { uptimeMs } from '../../../lib/Stopwatch';
import { getLogger } from '../../../services/logging/getLogger';
import { pairingPolling } from '../../../services/pairing/PairingPolling';
import { holdsLogin } from '../session';
import type { TVStoreApi } from '../state';
import { stopTimers } from '../stopTimers';
import { countDown } from './pairingCodeMetadata';

const log = getLogger('tv-store');

const TICK_MS = 1_000;
const REQUEST_LIMIT_MS = 30_000;
const RETRY = { baseMs: 5_000, maxMs: 60_000 };

interface ShownCode {
  /** Where the code comes from, for the log. */
  context: string;
}

/**
 * Shows a code that the server has issued, with its countdown, and looks for the pairing that it leads to. Whatever
 * stood in its place is gone. A screen that belongs to an account shows none.
 */
export function showPairingCode(store: TVStoreApi, code: string, { context }: ShownCode): void {
  const { removalInProgress, pairingCode, _pairingCodeObtainedAt, _webSocketService } = store.getState();
  if (holdsLogin(store.getState()) || removalInProgress) {
    log.debug('Código de pareamento ignorado', { context, removalInProgress });
    return;
  }
  // The service renews the code in time, also one that the server has sent of its own accord.
  const pairing = _webSocketService?.pairing;
  if (pairing?.getPairingCodeState().code !== code) pairing?.handlePairingCodeReceived(code);
  stopTimers(store, '_pairingMetadataInterval', '_codeRetryTimer');
  const obtainedAt = code === pairingCode ? _pairingCodeObtainedAt : uptimeMs();
  store.setState({
    pairingCode: code,
    _pairingCodeObtainedAt: obtainedAt,
    pairingCodeMetadata: countDown(code, uptimeMs() - obtainedAt),
    _pairingMetadataInterval: setInterval(() => tick(store), TICK_MS),
    error: null,
    isGeneratingCode: false,
    codeGenerationError: null,
    _codeFailures: 0,
  });
  log.info('Código de pareamento na tela', { context });
  pairingPolling.ensureActive(context);
}

interface CodeRequest {
  /** The code that the screen has is of no use any more, whatever its age. */
  isReplacement?: boolean;
}

/**
 * Gets a code from the server and shows it. When there is none to be had it tries again by itself, with growing pauses
 * while the connection stands and else when the next one opens.
 */
export async function requestAndShowCode(
  store: TVStoreApi,
  context: string,
  { isReplacement = false }: CodeRequest = {},
): Promise<void> {
  const state = store.getState();
  const { removalInProgress, isGeneratingCode, pairingCode, _webSocketService: service } = state;
  if (holdsLogin(state) || removalInProgress || isGeneratingCode) return;
  if (!service?.isConnectedWs()) {
    log.info('Sem conexão - o código de pareamento vem com a próxima', { context });
    return;
  }
  stopTimers(store, '_codeRetryTimer');
  store.setState({ isGeneratingCode: true, codeGenerationError: null, error: null });
  try {
    // Somebody may have typed the last code, and the message about it got lost.
    if (pairingCode) await pairingPolling.ask();
    if (holdsLogin(store.getState())) return;
    const request = isReplacement
      ? service.pairing.forceNewPairingCodeGeneration()
      : service.pairing.ensurePairingCodeGeneration();
    const code = await failAfter(request, REQUEST_LIMIT_MS, () => new Error('Timeout na geração de código'));
    showPairingCode(store, code, { context });
  } catch (error) {
    if (!holdsLogin(store.getState())) tryAgainLater(store, error, context);
  } finally {
    store.setState({ isGeneratingCode: false });
  }
}

function tryAgainLater(store: TVStoreApi, error: unknown, context: string): void {
  const { _webSocketService: service, _codeFailures } = store.getState();
  const attempt = _codeFailures + 1;
  const text = errorText(error);
  log.warn('Falha ao gerar código de pareamento', { context, attempt, error: text });
  if (!service?.isConnectedWs()) return;
  stopTimers(store, '_codeRetryTimer');
  store.setState({
    codeGenerationError: failureText(text),
    _codeFailures: attempt,
    _codeRetryTimer: setTimeout(
      () => void requestAndShowCode(store, 'retry'),
      computeBackoffDelay({ attempt, ...RETRY }),
    ),
  });
}

function tick(store: TVStoreApi): void {
  const {
    pairingCode,
    pairingCodeMetadata: shown,
    _pairingCodeObtainedAt,
    _codeRetryTimer,
  } = store.getState();
  const next = countDown(pairingCode, uptimeMs() - _pairingCodeObtainedAt);
  if (next.timeRemaining !== shown?.timeRemaining) store.setState({ pairingCodeMetadata: next });
  // The service replaces a code before its end; this is for the case that it could not.
  if (next.isExpired && !_codeRetryTimer) void requestAndShowCode(store, 'expired');
}

/** For people: what was tried again by itself goes on all the same. */
function failureText(message: string): string {
  if (/timeout/i.test(message)) return 'Timeout: servidor não respondeu a tempo';
  if (/network/i.test(message)) return 'Erro de rede: verifique sua conexão';
  return 'Erro ao gerar código de pareamento';
}
