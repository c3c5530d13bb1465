/*
 * Brings a pairing code onto the screen and takes it off again. A request ends early if the screen
 * counts as logged in or has no connection; otherwise a code that is still good is shown again,
 * and only then is a new one asked for. Each outcome clears the generating flag, so the spinner
 * does not stay. A new code also revives the polling over HTTP, and any shown code starts the
 * countdown.
 */
import { PAIRING_CODE_TTL_MS } from '../../../constants/timingConstants';
import { errorText } from '../../../lib/errorText';
import { guardedSync } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import {
  clearPairingPermanentStop,
  ensureLayer2PollingActive,
  isPairingPermanentlyStopped,
} from '../pairingPollingService';
import { countsAsAuthenticated } from '../selectors';
import type { GetTVStore, PairingActions, SetTVStore } from '../state';
import { requestPairingCode } from './pairing/requestPairingCode';

const log = getLogger('tv-store');

/** Getting a pairing code onto the screen. */
export function createPairingActions(
  set: SetTVStore,
  get: GetTVStore,
  startPairingMetadataTicker: () => void,
): PairingActions {
  return {
    async generateNewCode() {
      const state = get();
      const service = state._webSocketService;
      if (countsAsAuthenticated(state)) {
        log.info('✅ TV já autenticada - não gerando novo código');
        return;
      }
      if (!service || !state.connected) {
        log.warn('WebSocket não conectado');
        set({
          error: 'WebSocket não conectado',
          isGeneratingCode: false,
          codeGenerationError: 'WebSocket não conectado. Verifique sua conexão.',
        });
        return;
      }
      log.info('Gerando novo código de pareamento');
      set({ isGeneratingCode: true, codeGenerationError: null });

      const { code, lastAttemptTime, usedForAuth, isGenerating } = service.getPairingCodeState();
      // A code must be younger than its lifetime and not yet used for a login. One whose age
      // equals the lifetime exactly is no longer shown.
      if (code && lastAttemptTime && !usedForAuth && Date.now() - lastAttemptTime < PAIRING_CODE_TTL_MS) {
        log.info('Código já válido presente no serviço — evitando duplicação');
        set({ pairingCode: code, tvState: 'waiting_pairing', isGeneratingCode: false });
        startPairingMetadataTicker();
        return;
      }
      // This changes the log only; the request below is made in either case.
      if (isGenerating) log.info('Geração já em andamento — aguardando resultado');
      set({ error: null, tvState: 'connecting' });
      try {
        const pairingCode = await requestPairingCode(get, 'ensurePairingCodeGeneration');
        if (pairingCode) showCode(pairingCode);
        else set({ isGeneratingCode: false });
      } catch (error) {
        const text = failureText(errorText(error));
        log.error('Erro ao gerar código', { error: errorText(error) });
        // The viewer gets the translated text in both fields, while the log keeps the original
        // message.
        set({ error: text, codeGenerationError: text, tvState: 'error', isGeneratingCode: false });
      }
    },

    clearPairingCode() {
      log.debug('Limpando código de pareamento');
      // Only the store is emptied. The socket service keeps its code, so a ticker that still runs
      // shows it again at its next tick.
      set({ pairingCode: '', pairingCodeData: null, pairingCodeMetadata: null, error: null });
    },
  };

  function showCode(pairingCode: string): void {
    set({
      pairingCode,
      tvState: 'waiting_pairing',
      isGeneratingCode: false,
      codeGenerationError: null,
    });
    // The stop has to be lifted before the polling is asked for below, because it would refuse to
    // start.
    if (isPairingPermanentlyStopped()) {
      log.info('Novo código reativa o fallback REST');
      clearPairingPermanentStop();
    }
    // A failure here must not cost the viewer the countdown, which starts after it; the code can
    // still be paired over the socket.
    guardedSync(log.warn, 'Falha ao iniciar Layer 2 polling (não crítico)', () =>
      ensureLayer2PollingActive(get().tvId, set, get, 'generateNewCode'),
    );
    log.info('Código gerado com sucesso');
    startPairingMetadataTicker();
  }
}

/**
 * Timeout is tested first and wins if a message names both. Only the first letter may vary in
 * case, so "TIMEOUT" gets the general text.
 */
function failureText(message: string): string {
  if (/[tT]imeout/.test(message)) return 'Timeout: servidor não respondeu a tempo';
  if (/[nN]etwork/.test(message)) return 'Erro de rede: verifique sua conexão';
  return 'Erro ao gerar código de pareamento';
}
