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
  /** No further run starts until `allowAgain`. */
  private isOver = false;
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

  get isActive(): boolean {
    return this.timer !== undefined;
  }

  /** Starts a run, unless one runs or there is no reason to. */
  ensureActive(context: string): void {
    if (this.isActive || this.isOver || this.owner.isAuthenticated || !this.owner.tvId) return;
    log.info('🔄 Iniciando Layer 2 polling (fallback REST)', { context });
    this.polls = 0;
    this.running.start();
    this.timer = setInterval(() => void this.poll(), POLL_INTERVAL_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.running.reset();
  }

  /** For a code that somebody has asked for: there is a person at the screen. */
  allowAgain(): void {
    this.isOver = false;
  }

  /** Looks once for a pairing, and takes it. Never rejects. */
  async ask(): Promise<Answer> {
    const { tvId, isAuthenticated } = this.owner;
    if (isAuthenticated || !tvId) return 'not_yet';
    return this.asking.run(() => this.request(tvId));
  }

  private async poll(): Promise<void> {
    this.polls += 1;
    if (this.owner.isAuthenticated) {
      this.stop();
      return;
    }
    if (!this.running.isWithin(LONGEST_RUN_MS) || this.polls > MOST_POLLS) {
      log.info('Polling encerrado', { polls: this.polls });
      this.end();
      return;
    }
    const answer = await this.ask();
    if (!this.isActive) return;
    if (answer === 'already_paired') {
      log.warn("Servidor sinalizou 'já pareada' (HTTP 410). Parando polling permanentemente.");
      this.end();
    } else if (answer === 'throttled') {
      log.warn('Polling: HTTP 429 (throttled), pausando');
      this.stop();
    } else if (answer === 'no_active_code') {
      log.warn("Servidor sinalizou 'sem código ativo'. Solicitando novo código via WebSocket.");
      this.stop();
      await this.owner.replacePairingCode('orphan_no_active_code');
    }
  }

  private end(): void {
    this.isOver = true;
    this.stop();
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
    this.stop();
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
