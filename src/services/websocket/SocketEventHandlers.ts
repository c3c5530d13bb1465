/*
 * Turns the raw open, close, error and message events of one socket at a time into connection
 * state, timers and notifications on a host. The class keeps no state beyond its collaborators:
 * the current socket, the connection id, the streak and the timers live behind the host interface,
 * so each handler first compares its socket with the host's. An open starts a stabilization timer,
 * and only when that fires do the heartbeat, reauthentication, device sync and pairing begin. A
 * close undoes this and schedules the next attempt, while an error mostly leads to a close. Frames
 * are parsed and sorted before the managers and the owner see them.
 */
import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import { asRecord, asText } from '../../lib/records';
import { type Socket, SOCKET_STATE, type SocketCloseEvent } from '../../platform';
import { isDefinitiveUnpairClose } from '../auth/despareamentoGuard';
import { getLogger } from '../logging/getLogger';
import type { DeviceSyncManager } from './DeviceSyncManager';
import { framePreview, summarizeMessage } from './frames/frameLogging';
import type { HeartbeatManager } from './heartbeat/HeartbeatManager';
import { type FrameCheck, parseIncomingFrame } from './incomingFrame';
import type { PairingCodeManager } from './PairingCodeManager';
import type { ReauthManager } from './ReauthManager';
import { classifyCloseLifetime, CLOSE_CODE } from './reconnect/reconnectPolicy';
import type { IncomingMessage } from './socketTypes';

const log = getLogger('web-socket');

/**
 * A connection that closes sooner than this never gets a connection id or a heartbeat, and never
 * resets the reconnect attempts.
 */
const STABILIZATION_MS = 2000;
const AUTO_GENERATION_DELAY_MS = 2000;

/**
 * Everything the handlers read or change outside themselves. The socket and the connection id are
 * null between connections, and the id stays null until the connection has stabilized.
 */
export interface SocketEventHandlersHost {
  getSocket(): Socket | null;
  setSocket(socket: Socket | null): void;
  getConnId(): string | null;
  setConnId(id: string | null): void;
  /** Counts the connection and returns its number. */
  nextConnSeq(): number;
  setConnectionState(isConnected: boolean): void;
  setReconnecting(isReconnecting: boolean): void;
  isIntentionallyClosed(): boolean;
  getReconnectAttempts(): number;
  resetReconnectAttempts(): void;
  markSocketOpened(at: number): void;
  getLastWsOpenedAt(): number;
  getShortlivedStreak(): number;
  setShortlivedStreak(streak: number): void;
  setServerMandatedBackoff(ms: number): void;
  clearGuardTimeout(): void;
  clearTimer(name: string): void;
  setTimer(name: string, callback: () => void, ms: number): void;
  getCurrentTvId(): string | undefined;
  scheduleReconnect(closeCode: number): void;
  handleDefinitiveUnpairClose(reason: string): void;
  validateSchema(value: unknown): FrameCheck;
  notifyOpen(): void;
  notifyClose(): void;
  notifyError(error: unknown): void;
  notifyMessage(message: IncomingMessage): void;
  notifyReconnectSuccess(): void;
}

/** Turns the events of a socket into a connection that the rest of the player can rely on. */
export class SocketEventHandlers {
  constructor(
    private readonly host: SocketEventHandlersHost,
    private readonly heartbeat: HeartbeatManager,
    private readonly reauth: ReauthManager,
    private readonly pairing: PairingCodeManager,
    private readonly deviceSync: DeviceSyncManager,
  ) {}

  attach(socket: Socket): void {
    socket.onopen = (event) => this.onOpen(event, socket);
    socket.onclose = (event) => this.onClose(event, socket);
    socket.onerror = (error) => this.onError(error, socket);
    // One that was let go may still deliver frames: those of an account that the screen has left, for example.
    socket.onmessage = (event) => {
      if (this.host.getSocket() === socket) this.onMessage(event);
    };
  }

  /** True for a socket in whose place another one has come. One that was only let go still reports its end. */
  isStaleSocket(socket: Socket): boolean {
    // Null means that the socket was let go without a successor. Its close must still pass, or the
    // teardown and the reconnect in `onClose` would not run.
    const current = this.host.getSocket();
    return current !== null && current !== socket;
  }

  onOpen(_event: unknown, socket: Socket): void {
    // Stricter than `isStaleSocket`: a socket that was let go without a replacement is turned away
    // here too, since nobody wants it open any more.
    if (this.host.getSocket() !== socket) {
      log.debug('websocket.onopen.ignored_stale_socket');
      // A platform may finish opening a socket that was closed while it connected.
      guardedSync(log.debug, 'Falha ao fechar socket substituído', () => socket.close());
      return;
    }
    log.info('WebSocket conectado', { readyState: socket.readyState });
    this.host.markSocketOpened(Date.now());
    this.host.setConnectionState(true);
    // `endConnection` clears this timer, so a socket lost within the delay never reaches
    // `stabilize`.
    this.host.setTimer('openStabilization', () => this.stabilize(), STABILIZATION_MS);
    this.host.notifyOpen();
  }

  /**
   * The order matters: the close is classified while the connection id is still known, then the
   * connection is torn down and the owner told, and only then is a reconnect considered.
   */
  onClose(event: SocketCloseEvent, socket: Socket): void {
    // Some platforms report a lost connection without a code.
    const { code = CLOSE_CODE.ABNORMAL, reason = '', wasClean } = event;
    if (this.isStaleSocket(socket)) {
      log.info('websocket.onclose.ignored_stale_socket', {
        code,
        reason,
        note: 'Close de socket substituído — socket ativo preservado, sem reconexão.',
      });
      return;
    }
    this.endAttempt();
    // Must come before the id is set to null, because it logs it, and before the reconnect is
    // scheduled, so that the new streak is already stored.
    this.classifyClose(code, reason, wasClean);

    this.endConnection(() => this.pairing.onDisconnect());
    this.host.setSocket(null);
    this.host.setConnId(null);
    this.host.notifyClose();
    this.reauth.clear();
    this.reauth.resetCoalescing();

    // Checked before the intentional flag, so a removal by the server is reported even if the
    // screen was closing the socket itself. It schedules no reconnect here; that is left to the
    // host.
    if (isDefinitiveUnpairClose(code, reason)) {
      log.warn('websocket.definitive_unpair_close_4001', { reason });
      this.host.handleDefinitiveUnpairClose(reason);
    } else if (!this.host.isIntentionallyClosed()) {
      this.host.scheduleReconnect(code);
    }
  }

  onError(error: unknown, socket: Socket): void {
    if (this.isStaleSocket(socket)) {
      log.debug('websocket.onerror.ignored_stale_socket');
      return;
    }
    this.endAttempt();
    const { readyState } = socket;
    log.error('Erro WebSocket', {
      error: asText(asRecord(error)['message']) ?? errorText(error),
      readyState,
      connId: this.host.getConnId(),
      wasOpen: readyState === SOCKET_STATE.OPEN,
    });
    if (readyState === SOCKET_STATE.CONNECTING) {
      log.error('Erro durante tentativa de conexão - servidor pode estar offline');
    }

    // The same teardown as for a close, but the socket and its id stay set: the close that follows
    // still needs them.
    this.endConnection(() => this.pairing.onConnectionError());
    this.host.notifyError(error);

    // An open socket is the platform's own to close.
    if (this.host.isIntentionallyClosed() || this.host.getSocket() !== socket) return;
    // Reads the state afresh instead of using the value taken above, since the owner's error
    // callback has run in between and may have changed it.
    if (socket.readyState === SOCKET_STATE.OPEN) return;
    log.warn('Forçando fechamento após erro para disparar reconexão');
    // No reconnect is scheduled in this method. Closing the socket makes it report its end, and
    // `onClose` does the scheduling.
    guardedSync(log.warn, 'Falha ao fechar socket após erro', () => socket.close());
  }

  onMessage(event: { data: unknown }): void {
    // The guard spans parsing, the managers and the owner's callback, so a failure in one of them
    // costs this frame and not the connection.
    guardedSync(log.error, 'Erro ao processar mensagem', () => this.receive(String(event.data)));
  }

  private receive(raw: string): void {
    const frame = parseIncomingFrame(raw, {
      validateSchema: (value) => this.host.validateSchema(value),
      currentTvId: this.host.getCurrentTvId(),
    });
    switch (frame.kind) {
      case 'invalid_json':
        log.warn('JSON inválido descartado', { preview: framePreview(raw) });
        return;
      case 'anti_storm':
        // Only stored here, for the reconnect that follows a later close. The frame goes no
        // further: neither the heartbeat nor the owner hears of it.
        this.host.setServerMandatedBackoff(frame.hint.backoffMs);
        log.warn('WebSocket throttled by server (anti-storm)', { ...frame.hint });
        return;
      case 'schema_invalid':
        log.warn('Mensagem com estrutura inválida descartada', {
          issues: frame.issues,
          preview: framePreview(raw),
        });
        return;
      case 'foreign_tv':
        log.debug('Mensagem filtrada - tvId diferente', {
          type: frame.messageType,
          connId: this.host.getConnId(),
        });
        return;
      case 'ok':
        this.accept(frame.message);
    }
  }

  private accept(message: IncomingMessage): void {
    // Comes first, so that a later step that throws can't make a living server look silent. Frames
    // that were discarded or meant for another screen don't get this far and don't count.
    this.heartbeat.markServerActivity();
    // The pending callbacks are counted before the pairing manager handles the message, so the
    // summary describes the state in which the frame arrived.
    const summary = summarizeMessage(message, this.pairing.pendingCallbacksCount > 0);
    if (summary) log.info(`Mensagem recebida: ${message.type}`, summary);
    this.pairing.handlePairingCodeResponse(message);
    this.heartbeat.handleSystemHeartbeat(message);
    this.host.notifyMessage(message);
  }

  /** The connection has held: only now does it count as a success and carry work of its own. */
  private stabilize(): void {
    this.endAttempt();
    // The sequence number tells apart connections whose clock readings coincide: the third
    // connection at clock value 5000 becomes "3-5000".
    const connId = `${this.host.nextConnSeq()}-${Date.now()}`;
    this.host.setConnId(connId);
    log.info('Conexão WebSocket estável e pronta para uso', { connId });

    // Each step has a guard of its own, so a failure in pairing doesn't cost the connection its
    // heartbeat, nor the steps after that.
    guardedSync(log.error, 'Erro ao estabilizar geração de código', () => this.pairing.onConnectionStable());
    guardedSync(log.error, 'Failed to start heartbeat', () => this.heartbeat.start());

    // Has to be read before the reset on the next line, after which the count no longer tells a
    // reconnection from a first connection.
    const isReconnection = this.host.getReconnectAttempts() > 0;
    this.host.resetReconnectAttempts();
    this.host.clearTimer('reconnect');
    if (isReconnection) {
      log.info('Reconexão bem-sucedida - disparando callback onReconnectionSuccess');
      this.host.notifyReconnectSuccess();
    }

    guardedSync(log.error, 'Erro ao tentar reidentificação após open', () =>
      this.reauth.onConnectionStable(),
    );
    guardedSync(log.error, 'Erro ao sincronizar device profile após open', () =>
      this.deviceSync.syncIfNeeded('onopen.stable'),
    );
    // Counts from stabilization, so code generation starts about 4000 ms after the open: 2000 to
    // stabilize and 2000 here.
    this.host.setTimer('autoGen', () => this.pairing.autoGenerate(), AUTO_GENERATION_DELAY_MS);
  }

  private classifyClose(code: number, reason: string, wasClean: boolean | undefined): void {
    const streak = this.host.getShortlivedStreak();
    const { kind, lifetimeMs, nextStreak } = classifyCloseLifetime(
      this.host.getLastWsOpenedAt(),
      Date.now(),
      streak,
    );
    if (kind === 'shortlived') {
      log.warn('websocket.shortlived_close_detected', { lifetimeMs, streak: nextStreak, code, reason });
    } else if (kind === 'normal' && streak > 0) {
      log.info('websocket.shortlived_streak_reset');
    }
    // Stored for every kind of close, so the result of one close is the starting streak of the
    // next.
    this.host.setShortlivedStreak(nextStreak);

    const connId = this.host.getConnId();
    log.info('WebSocket desconectado', { code, reason, wasClean, connId, lifetimeMs, streak: nextStreak });
    if (code === CLOSE_CODE.ABNORMAL)
      log.warn('Conexão fechada anormalmente (pode ser problema de rede ou servidor)');
    if (code === CLOSE_CODE.NORMAL) log.info('Conexão fechada normalmente');
    if (code === CLOSE_CODE.GOING_AWAY) log.info('Endpoint está indo embora');
    log.debug('Último heartbeat antes do close', this.heartbeat.getCloseDiagnostics());
  }

  private endAttempt(): void {
    this.host.clearGuardTimeout();
    this.host.setReconnecting(false);
  }

  /**
   * Runs twice when an error is followed by its close, so what it calls has to bear repetition.
   * The caller passes the pairing step because an error and a close are reported to that manager
   * differently.
   */
  private endConnection(tellPairing: () => void): void {
    this.host.setConnectionState(false);
    this.heartbeat.stop();
    this.host.clearTimer('openStabilization');
    this.host.clearTimer('autoGen');
    // Nothing that fails here may keep the screen from reconnecting.
    guardedSync(log.error, 'Erro ao encerrar geração de código', tellPairing);
  }
}
