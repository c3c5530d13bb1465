import { API_CONFIG } from '../../../constants/apiConfig';
import { errorText } from '../../../lib/errorText';
import { asRecord, asText, type JsonObject } from '../../../lib/records';
import { device, type HttpResponse } from '../../../platform';
import { parseAuthTokenResponse } from '../../../services/auth/authTokenResponse';
import { getLogger } from '../../../services/logging/getLogger';
import { applyPairingResult } from '../actions/pairing/applyPairingResult';
import type { GetTVStore, SetTVStore, Timer, TVStoreState } from '../state';
import { pollingLatch } from './pollingLatch';

const log = getLogger('pairing-polling');

const POLL_INTERVAL_MS = 10_000;
const REQUEST_TIMEOUT_MS = 8_000;
const LONGEST_RUN_MS = 300_000;
const MOST_POLLS = 30;
const DEFAULT_RETRY_AFTER_S = 60;

/** The screen for which this run asks, and its store. */
interface Run {
  tvId: string;
  startedAt: number;
  set: SetTVStore;
  get: GetTVStore;
}

let current: { run: Run; timer: Timer } | null = null;

export function isPairingPollingActive(): boolean {
  return current !== null;
}

/** Starts the second road to a pairing result, unless it runs or has no reason to. */
export function ensureLayer2PollingActive(
  tvId: string | null | undefined,
  set: SetTVStore,
  get: GetTVStore,
  context = 'unknown',
): void {
  const skip = (why: string) => log.debug(`ensureLayer2PollingActive.skip.${why}`, { context });
  if (!tvId) return skip('no_tv_id');
  if (pollingLatch.isStopped) return skip('permanently_stopped');
  if (isTVConsideredAuthenticated(get())) return skip('already_authenticated');
  if (current) return skip('already_active');
  log.info('🔄 Iniciando Layer 2 polling (fallback REST)', { context });
  startPairingPolling(tvId, set, get);
}

/** Asks the server every ten seconds whether the shown code has paired this screen. */
export function startPairingPolling(tvId: string, set: SetTVStore, get: GetTVStore): void {
  if (pollingLatch.isStopped) {
    log.debug('Polling permanently stopped (server-signaled or maxed out) — ignoring start');
    return;
  }
  if (current) {
    log.debug('Polling já ativo, ignorando start duplicado');
    return;
  }
  if (!tvId) {
    log.warn('Não é possível iniciar polling sem tvId');
    return;
  }
  if (isTVConsideredAuthenticated(get())) {
    pollingLatch.isStopped = true;
    log.info('startPairingPolling skipped: TV already authenticated (pre-flight guard)');
    return;
  }
  pollingLatch.polls = 0;
  log.info('Iniciando pairing result polling (Layer 2)', {
    tvId: tvId.slice(0, 15),
    intervalMs: POLL_INTERVAL_MS,
    longestRunMs: LONGEST_RUN_MS,
    mostPolls: MOST_POLLS,
  });
  const run: Run = { tvId, startedAt: Date.now(), set, get };
  current = { run, timer: setInterval(() => void pollPairingResult(run), POLL_INTERVAL_MS) };
}

export function stopPairingPolling(): void {
  if (current) clearInterval(current.timer);
  current = null;
  log.debug('Pairing polling parado');
}

function stopForGood(): void {
  pollingLatch.isStopped = true;
  stopPairingPolling();
}

async function pollPairingResult(run: Run): Promise<void> {
  if (isTVConsideredAuthenticated(run.get())) {
    log.info('TV considerada autenticada, parando polling permanentemente');
    stopForGood();
    return;
  }
  if (Date.now() - run.startedAt > LONGEST_RUN_MS) {
    log.warn('Polling timeout atingido (5 min), parando permanentemente');
    stopForGood();
    return;
  }
  pollingLatch.polls += 1;
  if (pollingLatch.polls > MOST_POLLS) {
    log.warn('Máximo de polls consecutivos atingido, parando permanentemente');
    stopForGood();
    return;
  }
  try {
    const answer = await requestResult(run.tvId);
    const body = await readBody(answer);
    // A run is stopped when another road, or a later poll, brings the result, which must not be applied twice.
    if (current?.run === run) await handleAnswer(answer, body, run);
  } catch (error) {
    const text = errorText(error);
    if (/abort/i.test(text)) log.debug('Polling: request timeout (continuando)');
    else log.debug('Polling: erro na request (continuando)', { error: text });
  }
}

/** The time-out ends with the headers: a result that has begun to arrive is worth waiting for. */
async function requestResult(tvId: string): Promise<HttpResponse> {
  const abort = new AbortController();
  const timeUp = setTimeout(() => abort.abort(), REQUEST_TIMEOUT_MS);
  try {
    return await device.http(
      `${API_CONFIG.apiBaseUrl}/api/auth/tv/pairing-result/${encodeURIComponent(tvId)}`,
      { headers: { 'Content-Type': 'application/json' }, signal: abort.signal },
    );
  } finally {
    clearTimeout(timeUp);
  }
}

async function readBody(answer: HttpResponse): Promise<JsonObject> {
  // This status speaks for itself, whatever comes with it.
  if (answer.status === 410) return asRecord(await answer.json().catch(() => null));
  return answer.ok ? asRecord(await answer.json()) : {};
}

async function handleAnswer(
  { status, ok, headers }: HttpResponse,
  body: JsonObject,
  run: Run,
): Promise<void> {
  if (status === 410) {
    await handleGone(body, run);
  } else if (status === 429) {
    const retryAfterS = Number(headers.get('Retry-After') ?? DEFAULT_RETRY_AFTER_S);
    log.warn('Polling: HTTP 429 (throttled), pausando', {
      retryAfterS: Number.isFinite(retryAfterS) ? retryAfterS : DEFAULT_RETRY_AFTER_S,
    });
    stopPairingPolling();
  } else if (!ok) {
    log.debug('Polling: resposta não-ok', { status });
  } else {
    await handleResult(body, run);
  }
}

async function handleGone(body: JsonObject, { get }: Run): Promise<void> {
  const reason = goneReason(body);
  if (reason !== 'orphan_no_active_code') {
    log.warn("Servidor sinalizou 'já pareada' (HTTP 410). Parando polling permanentemente.", {
      reason: reason ?? 'unspecified',
    });
    stopForGood();
    return;
  }
  log.warn(
    "Servidor sinalizou 'sem código ativo' (HTTP 410 orphan_no_active_code). Solicitando novo código via WebSocket.",
  );
  stopPairingPolling();
  const service = get()._webSocketService;
  if (!service) {
    log.warn('orphan_no_active_code: WebSocketService indisponível; aguardando reconexão.');
    return;
  }
  try {
    await service.forceNewPairingCodeGeneration();
    log.info('orphan_no_active_code: solicitação de novo código enviada com sucesso.');
  } catch (error) {
    log.error(
      'orphan_no_active_code: falha ao solicitar novo código (próxima reconexão WS tentará novamente)',
      { error: errorText(error) },
    );
  }
}

function goneReason({ reason, message }: JsonObject): string | undefined {
  return asText(reason) ?? (/re-register/i.test(asText(message) ?? '') ? 'orphan_no_active_code' : undefined);
}

async function handleResult(body: JsonObject, { tvId, set, get }: Run): Promise<void> {
  if (body['success'] !== true || body['paired'] !== true) {
    log.debug('Polling: sem resultado de pareamento ainda');
    return;
  }
  const tokens = parseAuthTokenResponse(body);
  log.info('Resultado de pareamento recebido via REST polling!', {
    tvId: tvId.slice(0, 15),
    hasToken: tokens !== null,
    userId: tokens?.userId?.slice(0, 10) ?? 'N/A',
  });
  stopPairingPolling();
  if (!tokens?.userId || !tokens.tvId) {
    log.error('Resultado de pareamento com campos obrigatórios ausentes', {
      hasAccessToken: tokens !== null,
      hasUserId: Boolean(tokens?.userId),
      hasTvId: Boolean(tokens?.tvId),
      fields: Object.keys(body),
    });
    return;
  }
  const { accessToken: token, userId, tvId: serverTvId, ...expiry } = tokens;
  await applyPairingResult(set, get, { ...expiry, token, userId, tvId: serverTvId }, 'restPolling');
}

function isTVConsideredAuthenticated({ authenticated, token, userId, tvState }: TVStoreState): boolean {
  return Boolean((authenticated && token) || (userId && (tvState === 'paired' || tvState === 'playing')));
}
