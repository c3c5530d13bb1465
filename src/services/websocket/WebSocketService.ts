import { EVENT } from '../../constants/events';
import { PAIRING_CODE_GENERATION_CONFIG } from '../../constants/timingConstants';
import { errorText } from '../../lib/errorText';
import { guarded, guardedSync } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import {
  type ApplicationStateName,
  device,
  type Socket,
  SOCKET_STATE,
  type SocketOpener,
} from '../../platform';
import { tvIdentityManager } from '../identity/tvIdentityManager';
import { getLogger } from '../logging/getLogger';
import { type BatchQueueService, batchQueueService } from '../queue/batchQueueService';
import { DeviceSyncManager } from './DeviceSyncManager';
import { validateIncomingFrame } from './frames/incomingFrameSchema';
import { statusNotice, type TVStatus } from './frames/statusFields';
import { HeartbeatManager } from './heartbeat/HeartbeatManager';
import { PairingCodeManager } from './PairingCodeManager';
import { ReauthManager } from './ReauthManager';
import { CLOSE_CODE } from './reconnect/reconnectPolicy';
import { ReconnectSchedule } from './reconnect/ReconnectSchedule';
import { SocketEventHandlers, type SocketEventHandlersHost } from './SocketEventHandlers';
import { SocketFacade } from './SocketFacade';
import type { SocketEnvelope } from './socketTypes';
import { TimerManager } from './TimerManager';

const log = getLogger('web-socket');

/** Whether this screen may talk to the server at all. */
export interface AppModeGate {
  shouldConnectToBackend(): boolean;
  getAppMode(): string;
}

interface Surroundings {
  openSocket: SocketOpener;
  batchQueue: Pick<BatchQueueService, 'shouldBatchEvent' | 'enqueue' | 'getPendingCount'>;
  identity: Pick<typeof tvIdentityManager, 'forceWipe'>;
}

/** The screen's one connection to the server: opens it, brings it back, and sends every frame. */
export class WebSocketService extends SocketFacade {
  private ws: Socket | null = null;
  private connectionState = false;
  private intentionallyClosed = false;
  private isReconnecting = false;
  private lastWsOpenedAt = 0;
  private isInBackground = false;
  private connectionSeq = 0;
  private currentConnId: string | null = null;

  private readonly timerManager = new TimerManager('WebSocket');
  private readonly reconnection = new ReconnectSchedule(this.timerManager, () => this.connect());
  private readonly surroundings: Surroundings;
  protected readonly pairing: PairingCodeManager;
  protected readonly reauth: ReauthManager;
  private readonly heartbeat: HeartbeatManager;
  private readonly socketEvents: SocketEventHandlers;

  constructor(
    private readonly url: string,
    private readonly appMode: AppModeGate,
    surroundings: Partial<Surroundings> = {},
  ) {
    super();
    this.surroundings = {
      openSocket: device.openSocket,
      batchQueue: batchQueueService,
      identity: tvIdentityManager,
      ...surroundings,
    };
    const host = {
      timerManager: this.timerManager,
      isConnected: () => this.isConnectedWs(),
      isReconnecting: () => this.isReconnecting,
      isAuthenticated: () => this.callbacks.onAuthenticationCheck?.() ?? false,
      getConnId: () => this.currentConnId,
      getAuthInfo: () => this.callbacks.onAuthInfoProvider?.(),
      getTVState: () => this.callbacks.onTVStateProvider?.(),
      sendMessage: (envelope: SocketEnvelope) => this.sendMessage(envelope),
      closeSocket: () => this.ws?.close(),
      notifyCodeRegenerated: (code: string) =>
        this.tell('onCodeRegenerated', () => this.callbacks.onCodeRegenerated?.(code)),
      onAuthExhausted: (reason: string) =>
        this.tell('onAuthenticationExhausted', () => this.callbacks.onAuthExhausted?.(reason)),
    };
    this.pairing = new PairingCodeManager(host, {
      maxRetries: PAIRING_CODE_GENERATION_CONFIG.MAX_RETRIES,
      baseDelay: PAIRING_CODE_GENERATION_CONFIG.BASE_DELAY,
      maxDelay: PAIRING_CODE_GENERATION_CONFIG.MAX_DELAY,
      resetAfterAttempts: PAIRING_CODE_GENERATION_CONFIG.RESET_AFTER_ATTEMPTS,
      timeout: PAIRING_CODE_GENERATION_CONFIG.TIMEOUT,
    });
    this.heartbeat = new HeartbeatManager(host);
    this.reauth = new ReauthManager(host);
    this.socketEvents = new SocketEventHandlers(
      this.socketEventsHost(),
      this.heartbeat,
      this.reauth,
      this.pairing,
      new DeviceSyncManager(host),
    );
  }

  connect(): void {
    if (!this.appMode.shouldConnectToBackend()) {
      log.info('Conexão WebSocket bloqueada — app não está em modo conta', {
        mode: this.appMode.getAppMode(),
      });
      return;
    }
    log.info('Iniciando conexão WebSocket', { url: this.url });
    const refusal = this.refusalToConnect();
    if (refusal) {
      log.warn(refusal, { connId: this.currentConnId, attempts: this.reconnection.attempts });
      return;
    }

    this.isReconnecting = true;
    this.reconnection.boundAttempt((limitMs) => this.giveUpAttempt(limitMs));
    this.reconnection.cancel();
    this.intentionallyClosed = false;
    try {
      this.ws = this.surroundings.openSocket(this.url);
      this.socketEvents.attach(this.ws);
    } catch (error) {
      this.clearIsReconnectingGuardTimeout();
      this.isReconnecting = false;
      log.error('Erro ao criar WebSocket', { error: errorText(error) });
      this.tell('onConnectionError', () => this.callbacks.onError?.(error));
    }
  }

  /** Ends the connection at the caller's wish: nothing brings it back but `connect`. */
  disconnect(): void {
    this.intentionallyClosed = true;
    if (this.isConnectedWs()) {
      guardedSync(log.warn, 'Falha ao notificar OFFLINE antes de disconnect', () =>
        this.sendStatusNotification('OFFLINE', 'intentional_disconnect'),
      );
    }
    this.pairing.onManualDisconnect();
    this.reauth.clear();
    this.isReconnecting = false;
    this.letSocketGo();
    this.timerManager.clearAll();
    this.heartbeat.reset();
  }

  prepareForOTAReload(): void {
    log.info('Preparando WebSocket para reload OTA');
    this.disconnect();
    this.reconnection.attempts = 0;
    this.reconnection.serverMandatedBackoffMs = 0;
    this.isInBackground = false;
    this.connectionSeq = 0;
    this.pairing.reset();
    log.debug('WebSocket pronto para reload OTA', { streak: this.reconnection.shortlivedStreak });
  }

  /** True when the frame was handed to the socket, or is held until the next batch. Nothing is retried. */
  sendMessage(envelope: SocketEnvelope): boolean {
    const { type } = envelope;
    const { batchQueue } = this.surroundings;
    if (batchQueue.shouldBatchEvent(type)) {
      const timestamp = envelope.timestamp ?? new Date().toISOString();
      void guarded(log.error, 'Falha ao guardar evento no batch', () =>
        batchQueue.enqueue(type, { ...asRecord(envelope.data), timestamp }),
      );
      log.info('Event enqueued to batch queue (IDLE mode)', { type, pending: batchQueue.getPendingCount() });
      return true;
    }
    if (!this.ws || !this.isConnectedWs()) {
      log.warn('Não é possível enviar mensagem - WebSocket não conectado', { type });
      return false;
    }
    try {
      this.ws.send(JSON.stringify(envelope));
    } catch (error) {
      log.error('Erro ao enviar mensagem', { error: errorText(error), type });
      return false;
    }
    log.debug('Mensagem enviada', { type, connId: this.currentConnId });
    return true;
  }

  sendStatusNotification(status: TVStatus, reason?: string): boolean {
    if (!this.isConnectedWs() && status !== 'OFFLINE') {
      log.warn('Não é possível notificar status - WS não conectado', { status });
      return false;
    }
    const auth = this.callbacks.onAuthInfoProvider?.();
    const state = this.callbacks.onTVStateProvider?.();
    const timestamp = new Date().toISOString();
    log.info(`Notificando servidor: TV ${status}`, {
      tvId: auth?.tvId,
      reason,
      operationalState: state?.operationalState,
      connId: this.currentConnId,
    });
    const data = statusNotice({ status, reason, at: timestamp, auth, state });
    return this.sendMessage({ type: EVENT.TV_STATUS_NOTIFY, data, timestamp });
  }

  handleAppStateChange(nextState: ApplicationStateName): void {
    if (nextState === 'inactive') {
      log.debug('App inativo');
      return;
    }
    const wasInBackground = this.isInBackground;
    this.isInBackground = nextState === 'background';
    if (this.isInBackground && !wasInBackground) this.enterBackground();
    if (!this.isInBackground && wasInBackground) this.returnToForeground();
  }

  /** Takes the place of a reconnection that is already scheduled. */
  scheduleReconnect(closeCode: number): void {
    this.reconnection.arm(closeCode, this.currentConnId);
  }

  /** The server has removed this screen: its owner resets it, or at least its identity goes. */
  handleDefinitiveUnpairClose(reason: string): void {
    const { onDefinitiveUnpair } = this.callbacks;
    if (onDefinitiveUnpair) {
      try {
        onDefinitiveUnpair(reason);
        return;
      } catch (error) {
        log.error('websocket.definitive_unpair_callback_failed', { reason, error: errorText(error) });
      }
    }
    log.warn('websocket.definitive_unpair_fallback_wipe', { reason });
    void this.wipeIdentity();
  }

  isConnectedWs(): boolean {
    return this.connectionState && this.ws?.readyState === SOCKET_STATE.OPEN;
  }

  isConnected(): boolean {
    return this.isConnectedWs();
  }

  /** Also while it is still connecting. */
  hasLiveSocket(): boolean {
    return this.ws?.readyState === SOCKET_STATE.OPEN || this.ws?.readyState === SOCKET_STATE.CONNECTING;
  }

  hasReconnectScheduled(): boolean {
    return this.reconnection.isArmed;
  }

  cancelReconnectSchedule(): boolean {
    const wasScheduled = this.reconnection.cancel();
    if (wasScheduled) {
      log.info('Reconexão agendada cancelada explicitamente', { attempts: this.reconnection.attempts });
    }
    return wasScheduled;
  }

  clearIsReconnectingGuardTimeout(): void {
    this.timerManager.clear('reconnectingGuard');
  }

  private giveUpAttempt(limitMs: number): void {
    if (!this.isReconnecting) return;
    log.warn(`isReconnecting guard timeout - forcing reconnect after ${limitMs}ms`, {
      connId: this.currentConnId,
      readyState: this.ws?.readyState,
    });
    this.isReconnecting = false;
    this.letSocketGo();
    this.heartbeat.stop();
    if (this.intentionallyClosed) return;
    log.info('FIX-WS-HANG-2026: Agendando reconexão após guard timeout');
    this.scheduleReconnect(CLOSE_CODE.ABNORMAL);
  }

  private async wipeIdentity(): Promise<void> {
    await guarded(log.error, 'websocket.definitive_unpair_fallback_wipe_failed', () =>
      this.surroundings.identity.forceWipe('websocket.definitive_unpair_4001'),
    );
    if (!this.intentionallyClosed) this.scheduleReconnect(CLOSE_CODE.REMOVED);
  }

  private refusalToConnect(): string | null {
    if (this.isReconnecting) return 'Reconexão já em andamento - ignorando chamada duplicada';
    const readyState = this.ws?.readyState;
    if (readyState === SOCKET_STATE.CONNECTING) return 'Já existe uma tentativa de conexão em andamento';
    if (readyState === SOCKET_STATE.OPEN) return 'WebSocket já está conectado';
    return null;
  }

  /** The socket's close event still comes, and finds no current one. */
  private letSocketGo(): void {
    const socket = this.ws;
    this.ws = null;
    this.connectionState = false;
    this.timerManager.clear('reconnectingGuard');
    this.timerManager.clear('openStabilization');
    this.timerManager.clear('autoGen');
    guardedSync(log.debug, 'Falha ao fechar socket', () => socket?.close());
  }

  private enterBackground(): void {
    log.info('App entrando em background - pausando timers');
    if (this.isConnectedWs()) this.notifyGuarded('OFFLINE', 'entering_background');
    this.heartbeat.stop();
  }

  private returnToForeground(): void {
    log.info('App voltando ao foreground - retomando timers');
    if (!this.isConnectedWs()) {
      log.info('Não conectado ao voltar do background - agendando reconexão');
      this.scheduleReconnect(CLOSE_CODE.ABNORMAL);
      return;
    }
    // The time in the background was no silence of the server's.
    this.heartbeat.markServerActivity();
    this.heartbeat.start();
    this.notifyGuarded('ONLINE', 'returning_from_background');
  }

  private notifyGuarded(status: TVStatus, reason: string): void {
    guardedSync(log.warn, `Falha ao notificar ${status}`, () => this.sendStatusNotification(status, reason));
  }

  private socketEventsHost(): SocketEventHandlersHost {
    return {
      getSocket: () => this.ws,
      setSocket: (socket) => (this.ws = socket),
      getConnId: () => this.currentConnId,
      setConnId: (id) => (this.currentConnId = id),
      nextConnSeq: () => (this.connectionSeq += 1),
      setConnectionState: (isConnected) => (this.connectionState = isConnected),
      setReconnecting: (isReconnecting) => (this.isReconnecting = isReconnecting),
      isIntentionallyClosed: () => this.intentionallyClosed,
      getReconnectAttempts: () => this.reconnection.attempts,
      resetReconnectAttempts: () => (this.reconnection.attempts = 0),
      markSocketOpened: (at) => (this.lastWsOpenedAt = at),
      getLastWsOpenedAt: () => this.lastWsOpenedAt,
      getShortlivedStreak: () => this.reconnection.shortlivedStreak,
      setShortlivedStreak: (streak) => (this.reconnection.shortlivedStreak = streak),
      setServerMandatedBackoff: (ms) => (this.reconnection.serverMandatedBackoffMs = ms),
      clearGuardTimeout: () => this.clearIsReconnectingGuardTimeout(),
      clearTimer: (name) => this.timerManager.clear(name),
      setTimer: (name, callback, ms) => this.timerManager.set(name, callback, ms, 'timeout'),
      getCurrentTvId: () => this.callbacks.onAuthInfoProvider?.().tvId,
      scheduleReconnect: (closeCode) => this.scheduleReconnect(closeCode),
      handleDefinitiveUnpairClose: (reason) => this.handleDefinitiveUnpairClose(reason),
      validateSchema: validateIncomingFrame,
      notifyOpen: () => this.tell('onConnectionOpen', () => this.callbacks.onOpen?.()),
      notifyClose: () => this.tell('onConnectionClose', () => this.callbacks.onClose?.()),
      notifyError: (error) => this.tell('onConnectionError', () => this.callbacks.onError?.(error)),
      notifyMessage: (message) => this.callbacks.onMessage?.(message),
      notifyReconnectSuccess: () =>
        this.tell('onReconnectionSuccess', () => this.callbacks.onReconnectSuccess?.()),
    };
  }
}
