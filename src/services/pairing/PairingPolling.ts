import { errorText } from '../../lib/errorText';
import { asRecord, asText, type JsonObject } from '../../lib/records';
import { SingleFlight } from '../../lib/SingleFlight';
import { Stopwatch } from '../../lib/Stopwatch';
import { readPairingResult } from '../auth/authTokenResponse';
import { HttpError } from '../http/HttpError';
import { httpService, type HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { type Screen, screen } from '../screen';

const log = getLogger('pairing-polling');

const POLL_INTERVAL_MS = 10_000;
const REQUEST_TIMEOUT_MS = 8_000;
const LONGEST_RUN_MS = 300_000;
const MOST_POLLS = 30;

/** What the server says about the pairing of a screen. */
type Answer = 'paired' | 'not_yet' | 'no_active_code' | 'already_paired' | 'throttled';

/**
 * The second road to a pairing, for the case that the message about it gets lost: asks the server whether the code on
 * the screen has paired it, every ten seconds for some minutes, and once whenever somebody thinks it worth a look.
 */
export class PairingPolling {
  private timer: ReturnType<typeof setInterval> | undefined;
  private readonly running = new Stopwatch();
  private polls = 0;
  /** No further run starts until `clearPairingPermanentStop`. */
  private permanentlyStopped = false;
  private readonly asking = new SingleFlight<Answer>();
  /** A server may go on offering a result after it has refused the login that came of it. */
  private takenToken: string | null = null;

  constructor(
    private readonly owner: Pick<
      Screen,
      'tvId' | 'isAuthenticated' | 'takePairing' | 'replacePairingCode'
    > = screen,
    private readonly http: Pick<HttpService, 'request'> = httpService,
  ) {}

  get isPairingPollingActive(): boolean {
    return this.timer !== undefined;
  }

  /** Starts a run, unless one runs or there is no reason to. */
  ensureLayer2PollingActive(context: string): void {
    const { tvId, isAuthenticated } = this.owner;
    if (this.isPairingPollingActive || this.permanentlyStopped || isAuthenticated || !tvId) return;
    log.info('🔄 Iniciando Layer 2 polling (fallback REST)', { context });
    this.startPairingPolling(tvId);
  }

  stopPairingPolling(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.running.reset();
  }

  /** For a code that somebody has asked for: there is a person at the screen. */
  clearPairingPermanentStop(): void {
    if (!this.permanentlyStopped) return;
    log.info('clearPairingPermanentStop: resetando flag permanently_stopped');
    this.permanentlyStopped = false;
  }

  /** Looks once for a pairing, and takes it. Never rejects. */
  async ask(): Promise<Answer> {
    const { tvId, isAuthenticated } = this.owner;
    if (isAuthenticated || !tvId) return 'not_yet';
    return this.asking.run(() => this.request(tvId));
  }

  private startPairingPolling(tvId: string): void {
    log.info('Iniciando pairing result polling (Layer 2)', {
      tvId: tvId.slice(0, 15),
      intervalMs: POLL_INTERVAL_MS,
      longestRunMs: LONGEST_RUN_MS,
      mostPolls: MOST_POLLS,
    });
    this.polls = 0;
    this.running.start();
    this.timer = setInterval(() => void this.pollPairingResult(), POLL_INTERVAL_MS);
  }

  private async pollPairingResult(): Promise<void> {
    this.polls += 1;
    if (this.owner.isAuthenticated) {
      log.info('TV considerada autenticada, parando polling permanentemente');
      this.stopPairingPolling();
    } else if (!this.running.isWithin(LONGEST_RUN_MS)) {
      this.stopPermanently('Polling timeout atingido (5 min), parando permanentemente');
    } else if (this.polls > MOST_POLLS) {
      this.stopPermanently('Máximo de polls consecutivos atingido, parando permanentemente');
    } else {
      const answer = await this.ask();
      if (this.isPairingPollingActive) await this.heed(answer);
    }
  }

  private async heed(answer: Answer): Promise<void> {
    if (answer === 'already_paired') {
      this.stopPermanently("Servidor sinalizou 'já pareada' (HTTP 410). Parando polling permanentemente.");
    } else if (answer === 'throttled') {
      log.warn('Polling: HTTP 429 (throttled), pausando');
      this.stopPairingPolling();
    } else if (answer === 'no_active_code') {
      log.warn(
        "Servidor sinalizou 'sem código ativo' (HTTP 410 orphan_no_active_code). Solicitando novo código via WebSocket.",
      );
      this.stopPairingPolling();
      if (await this.owner.replacePairingCode('orphan_no_active_code')) {
        log.info('orphan_no_active_code: solicitação de novo código enviada com sucesso.');
      } else {
        log.error(
          'orphan_no_active_code: falha ao solicitar novo código (próxima reconexão WS tentará novamente)',
        );
      }
    }
  }

  private stopPermanently(reason: string): void {
    log.warn(reason, { polls: this.polls });
    this.permanentlyStopped = true;
    this.stopPairingPolling();
  }

  private async request(tvId: string): Promise<Answer> {
    try {
      const body = await this.http.request(`/api/auth/tv/pairing-result/${encodeURIComponent(tvId)}`, {
        isAnonymous: true,
        timeoutMs: REQUEST_TIMEOUT_MS,
      });
      return await this.take(asRecord(body), tvId);
    } catch (error) {
      if (error instanceof HttpError && error.isFromApi) return readRefusal(error);
      log.debug('Polling: erro na request (continuando)', { error: errorText(error) });
      return 'not_yet';
    }
  }

  private async take(body: JsonObject, tvId: string): Promise<Answer> {
    if (body['success'] !== true || body['paired'] !== true) return 'not_yet';
    const result = readPairingResult(body);
    if (!result) {
      log.error('Resultado de pareamento com campos obrigatórios ausentes', { fields: Object.keys(body) });
      return 'not_yet';
    }
    // Another road may have brought a result meanwhile, or the screen has taken another id.
    if (this.owner.isAuthenticated || this.owner.tvId !== tvId) return 'not_yet';
    if (result.token === this.takenToken) return 'not_yet';
    this.takenToken = result.token;
    log.info('Resultado de pareamento recebido via REST polling!', { tvId: tvId.slice(0, 15) });
    this.stopPairingPolling();
    await this.owner.takePairing(result, 'restPolling');
    return 'paired';
  }
}

function readRefusal({ status, body }: HttpError): Answer {
  if (status === 429) return 'throttled';
  if (status !== 410) return 'not_yet';
  const { reason, message } = asRecord(safeJsonParse(body, {}));
  const isOrphan = asText(reason)
    ? reason === 'orphan_no_active_code'
    : /re-register/i.test(asText(message) ?? '');
  return isOrphan ? 'no_active_code' : 'already_paired';
}

export const pairingPolling = new PairingPolling();
