/** One file from one phone: from the code on the screen to the file, or to whatever ends the waiting for it. */
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { Listeners } from '../../lib/Listeners';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import {
  type AccessCode,
  CODE_LENGTH,
  type CodeFailure,
  isSameText,
  type LocalUploadAccessCode,
  localUploadAccessCode,
} from './localUploadAccessCode';
import type { ServerHandle, UploadTransport } from './localUploadTransport';
import type { UploadReceivedEvent } from './mediaPersister';
import { MAX_CODE_ATTEMPTS, SESSION_MAX_MS, UPLOAD_TTL_MS } from './uploadLimits';

const log = getLogger('upload-session');

export type UploadSessionState = 'stopped' | 'awaiting_code' | 'authorized' | 'consumed';
export type UploadEndReason = 'cancelled' | 'expired' | 'too_many_attempts' | 'error' | 'completed';

interface UploadSessionRecord {
  state: UploadSessionState;
  code: AccessCode | null;
  handle: ServerHandle | null;
  /** Both on the clock that can't be set. */
  startedAt: number;
  authorizedAt: number | null;
  /** Where the file lies that the session was for, from the moment at which it has come. */
  receivedPath: string | null;
  /** Absent while a session runs. */
  endReason?: UploadEndReason;
  /** What the phone has sent is stored under it. */
  receivedFileName?: string;
}

export interface UploadSessionSnapshot {
  state: UploadSessionState;
  accessCode: AccessCode | null;
  url: string | null;
  attemptsLeft: number;
  endReason?: UploadEndReason | undefined;
  receivedFileName?: string | undefined;
}

export type AuthAnswer =
  | { ok: true; attemptsLeft: number; reason?: undefined }
  | { ok: false; attemptsLeft: number; reason: CodeFailure | 'no_active_session' };

export interface CapacityInfo {
  isFull: boolean;
  remaining: number;
}

export class PlaylistFullError extends Error {
  override readonly name = 'PlaylistFullError';
  readonly code = 'playlist_full';

  constructor() {
    super('Playlist cheia');
  }
}

const IDLE: UploadSessionRecord = {
  state: 'stopped',
  code: null,
  handle: null,
  startedAt: 0,
  authorizedAt: null,
  receivedPath: null,
};

export class LocalUploadSession {
  private record = IDLE;
  private transport: UploadTransport | null = null;
  private capacityOf: (() => CapacityInfo) | null = null;
  private timers: ReturnType<typeof setTimeout>[] = [];
  /** Counts the starts and stops: whoever finds another number after a wait has been overtaken. */
  private turn = 0;
  /** The server's start, while it lasts. */
  private opening: Promise<unknown> | null = null;
  private readonly listeners = new Listeners<[UploadSessionSnapshot]>((error) =>
    log.error('Listener de sessão falhou', { error: errorText(error) }),
  );

  constructor(private readonly accessCode: LocalUploadAccessCode = localUploadAccessCode) {}

  configureTransport(transport: UploadTransport): void {
    this.transport = transport;
  }

  configureCapacityChecker(checker: (() => CapacityInfo) | null): void {
    this.capacityOf = checker;
  }

  subscribe(listener: (snapshot: UploadSessionSnapshot) => void): () => void {
    return this.listeners.add(listener);
  }

  getSnapshot(): UploadSessionSnapshot {
    const { state, code, handle, endReason, receivedFileName } = this.record;
    return {
      state,
      accessCode: code,
      url: handle && `http://${handle.host}:${handle.port}`,
      attemptsLeft: this.accessCode.getAttemptsLeft(),
      endReason,
      receivedFileName,
    };
  }

  /** Whether a phone may be about to send something. */
  readonly isRunning = (): boolean => {
    const { state } = this.record;
    return state === 'awaiting_code' || state === 'authorized';
  };

  getMaxAttempts(): number {
    return MAX_CODE_ATTEMPTS;
  }

  canAcceptUpload(): boolean {
    return this.record.state === 'authorized' && this.record.receivedPath === null;
  }

  /**
   * A session takes one file, of whoever knows its code: the server may let in what others in the network send. The
   * page puts the code before the file's name.
   */
  claim({ tempPath, declaredName }: UploadReceivedEvent): 'taken' | 'known' | 'refused' {
    const { code, receivedPath } = this.record;
    if (tempPath === receivedPath) return 'known';
    // A stranger's file may have no name at all.
    const proof = String(declaredName).slice(0, CODE_LENGTH);
    const isTheirs = code !== null && isSameText(proof, code.code);
    if (!this.canAcceptUpload() || !isTheirs) return 'refused';
    this.record = { ...this.record, receivedPath: tempPath };
    return 'taken';
  }

  /** Ends the session before. One that is itself ended while its server starts gives the snapshot of that end. */
  async start(startedAt = uptimeMs()): Promise<UploadSessionSnapshot> {
    const stopping = this.stop('cancelled');
    const { turn } = this;
    await stopping;
    if (turn !== this.turn) return this.getSnapshot();
    const { transport } = this;
    if (!transport) throw new Error('Transporte do servidor não configurado');
    if (this.capacityOf?.().isFull) {
      log.info('Sessão recusada: playlist cheia');
      throw new PlaylistFullError();
    }
    if (!this.accessCode.isAvailable()) throw new Error('Gerador seguro indisponível');
    const code = this.accessCode.generate(startedAt);
    const opening = transport.start();
    this.opening = opening;
    const handle = await opening.catch((error: unknown) => {
      if (turn === this.turn) throw error;
      return null;
    });
    // Whoever has overtaken it waits for the server, and stops it.
    if (turn !== this.turn || !handle) return this.getSnapshot();
    this.opening = null;
    this.record = { ...IDLE, state: 'awaiting_code', code, handle, startedAt };
    this.endAfter(code.expiresAt - startedAt, 'Código expirou sem autenticação', 'awaiting_code');
    this.endAfter(SESSION_MAX_MS, 'Tempo máximo de sessão atingido');
    log.info('Sessão de upload iniciada', { port: handle.port, host: handle.host });
    this.notify();
    return this.getSnapshot();
  }

  /** Answers at once, also when the attempt ends the session. */
  submitCode(input: string, now = uptimeMs()): AuthAnswer {
    const isAuthorized = this.canAcceptUpload();
    if (this.record.state !== 'awaiting_code' && !isAuthorized) {
      return { ok: false, attemptsLeft: 0, reason: 'no_active_session' };
    }
    const result = this.accessCode.validate(input, now);
    const { attemptsLeft } = result;
    // A phone that has loaded its page anew asks again. What others try ends nothing any more.
    if (isAuthorized && !result.valid) return { ok: false, attemptsLeft, reason: result.reason };
    if (isAuthorized) return { ok: true, attemptsLeft };
    if (result.valid) {
      this.record = { ...this.record, state: 'authorized', authorizedAt: now };
      this.endAfter(UPLOAD_TTL_MS, 'Autorizado, mas nenhum arquivo enviado a tempo', 'authorized');
      this.notify();
      return { ok: true, attemptsLeft };
    }
    const { reason } = result;
    if (reason === 'expired' || reason === 'too_many_attempts') void this.stop(reason);
    else this.notify();
    return { ok: false, attemptsLeft, reason };
  }

  /** To be called once the file is stored. */
  async completeUpload(fileName: string): Promise<void> {
    const { state } = this.record;
    if (state !== 'authorized') {
      log.warn('completeUpload chamado fora do estado autorizado', { state });
      return;
    }
    this.accessCode.consume();
    this.cancelTimers();
    this.record = {
      ...this.record,
      state: 'consumed',
      receivedFileName: fileName,
      endReason: 'completed',
    };
    this.notify();
    log.info('Upload concluído — desligando servidor', { fileName });
    await this.stopServer('Falha ao parar servidor após upload');
  }

  /** The code is worth nothing from now on. The state follows when the server has stopped. Never rejects. */
  async stop(reason: UploadEndReason = 'cancelled'): Promise<void> {
    this.turn += 1;
    const { turn } = this;
    this.cancelTimers();
    this.accessCode.clear();
    const wasActive = this.record.state !== 'stopped';
    // Without a wait for nothing: the server hears of a stop before it hears the answer that has caused it.
    if (this.opening) await this.opening.catch(() => undefined);
    await this.stopServer('Falha ao parar o servidor (estado local será zerado)');
    // A later stop ends the same session, and says why.
    if (turn !== this.turn) return;
    this.opening = null;
    this.record = wasActive ? { ...IDLE, endReason: reason } : IDLE;
    if (wasActive) log.info('Sessão de upload encerrada', { reason });
    this.notify();
  }

  private async stopServer(failureText: string): Promise<void> {
    const { transport } = this;
    if (transport?.isRunning()) await guarded(log.error, failureText, () => transport.stop());
  }

  private endAfter(ms: number, text: string, onlyIn?: UploadSessionState): void {
    const timer = setTimeout(() => {
      if (onlyIn && this.record.state !== onlyIn) return;
      log.warn(text);
      void this.stop('expired');
    }, ms);
    this.timers.push(timer);
  }

  private cancelTimers(): void {
    this.timers.forEach(clearTimeout);
    this.timers = [];
  }

  private notify(): void {
    this.listeners.tell(this.getSnapshot());
  }
}

export const localUploadSession = new LocalUploadSession();
