import { EVENT } from '../../constants/events';
import { errorText } from '../../lib/errorText';
import { guarded, guardedSync } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import { type ApplicationStateName, device, type SocketOpener } from '../../platform';
import { isDefinitiveUnpairClose } from '../auth/despareamentoGuard';
import { tvIdentityManager } from '../identity/tvIdentityManager';
import { getLogger } from '../logging/getLogger';
import { type BatchQueueService, batchQueueService } from '../queue/batchQueueService';
import { type Screen, screen } from '../screen';
import type { Connection } from './connection';
import { DeviceSyncManager } from './DeviceSyncManager';
import { summarizeMessage } from './frames/frameLogging';
import { readFrame } from './frames/readFrame';
import { statusNotice, type TVStatus } from './frames/statusFields';
import { HeartbeatManager } from './heartbeat/HeartbeatManager';
import { PairingCodeManager } from './PairingCodeManager';
import { ReauthManager } from './ReauthManager';
import { CLOSE_CODE } from './reconnect/reconnectPolicy';
import { type ConnectionEnd, ServerConnection } from './ServerConnection';
import { SocketCallbacks } from './SocketCallbacks';
import type { SocketEnvelope, SocketLink } from './socketTypes';
import { TimerManager } from './TimerManager';

const log = getLogger('web-socket');

const AUTO_GENERATION_DELAY_MS = 2000;

/** Whether this screen may talk to the server at all. */
export interface AppModeGate {
  shouldConnectToBackend(): boolean;
  getAppMode(): string;
}

interface Surroundings {
  openSocket: SocketOpener;
  batchQueue: Pick<BatchQueueService, 'shouldBatchEvent' | 'enqueue' | 'getPendingCount'>;
  identity: Pick<typeof tvIdentityManager, 'forceWipe'>;
  screen: Screen;
}

/** The screen's way to the server: sends every frame, and gives each connection the work that belongs to it. */
export class WebSocketService extends SocketCallbacks implements SocketLink {
  /** The pairing code of a screen without an owner. */
  readonly pairing: PairingCodeManager;
  /** How a screen with an owner introduces itself. */
  readonly reauth: ReauthManager;
  readonly deviceSync: DeviceSyncManager;
  private readonly batchQueue: Surroundings['batchQueue'];
  private readonly identity: Surroundings['identity'];
  private readonly screen: Screen;
  private readonly timers = new TimerManager('WebSocket');
  private readonly server: ServerConnection;
  private readonly heartbeat: HeartbeatManager;
  private isInBackground = false;

  constructor(
    private readonly url: string,
    private readonly appMode: AppModeGate,
    surroundings: Partial<Surroundings> = {},
  ) {
    super();
    const { openSocket = device.openSocket } = surroundings;
    this.batchQueue = surroundings.batchQueue ?? batchQueueService;
    this.identity = surroundings.identity ?? tvIdentityManager;
    this.screen = surroundings.screen ?? screen;
    this.server = new ServerConnection(() => openSocket(url), this.timers, {
      onOpen: () => this.tell('onConnectionOpen', () => this.callbacks.onOpen?.()),
      onStable: (isReconnection) => this.startWork(isReconnection),
      onFrame: (text) => guardedSync(log.error, 'Erro ao processar mensagem', () => this.receive(text)),
      onEnd: (end) => this.endWork(end),
      onReconnectDue: () => this.connect(),
    });
    this.pairing = new PairingCodeManager(this, this.screen, this.timers);
    this.reauth = new ReauthManager(this, this.screen);
    this.heartbeat = new HeartbeatManager(this, this.screen, this.timers, () => this.server.replace());
    this.deviceSync = new DeviceSyncManager(this, this.screen);
  }

  get connection(): Connection {
    return this.server.current;
  }

  /** Told of every change of `connection`. Returns the way to leave. */
  onConnectionChanged(listener: (connection: Connection) => void): () => void {
    return this.server.onChange(listener);
  }

  connect(): void {
    if (!this.appMode.shouldConnectToBackend()) {
      log.info('Conexão WebSocket bloqueada — app não está em modo conta', {
        mode: this.appMode.getAppMode(),
      });
      this.server.cancelReconnect();
      return;
    }
    log.info('Iniciando conexão WebSocket', { url: this.url });
    this.server.open();
  }

  /** Ends the connection at the caller's wish: nothing brings it back but `connect`. */
  disconnect(): void {
    if (this.isConnectedWs()) this.notifyGuarded('OFFLINE', 'intentional_disconnect');
    this.timers.clearAll();
    this.server.close();
    this.pairing.onManualDisconnect();
  }

  /** True when the frame was handed to the socket, or is held until the next batch. Nothing is retried. */
  sendMessage(envelope: SocketEnvelope): boolean {
    const { type } = envelope;
    const { batchQueue } = this;
    if (batchQueue.shouldBatchEvent(type)) {
      const timestamp = envelope.timestamp ?? new Date().toISOString();
      void guarded(log.error, 'Falha ao guardar evento no batch', () =>
        batchQueue.enqueue(type, { ...asRecord(envelope.data), timestamp }),
      );
      log.info('Event enqueued to batch queue (IDLE mode)', { type, pending: batchQueue.getPendingCount() });
      return true;
    }
    if (!this.isConnectedWs()) {
      log.warn('Não é possível enviar mensagem - WebSocket não conectado', { type });
      return false;
    }
    try {
      this.server.send(JSON.stringify(envelope));
    } catch (error) {
      log.error('Erro ao enviar mensagem', { error: errorText(error), type });
      return false;
    }
    log.debug('Mensagem enviada', { type, connId: this.connection.id });
    return true;
  }

  sendStatusNotification(status: TVStatus, reason?: string): boolean {
    if (!this.isConnectedWs() && status !== 'OFFLINE') {
      log.warn('Não é possível notificar status - WS não conectado', { status });
      return false;
    }
    const { tvId, activity } = this.screen;
    const { operationalState } = activity;
    log.info(`Notificando servidor: TV ${status}`, { tvId, reason, operationalState });
    const timestamp = new Date().toISOString();
    const data = statusNotice(this.screen, { status, reason, at: timestamp });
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

  getReauthState(): ReturnType<ReauthManager['getState']> {
    return this.reauth.getState();
  }

  clearReauthState(): void {
    this.reauth.clear();
  }

  /** With pauses that grow until a connection holds. */
  scheduleReconnect(closeCode: number): void {
    this.server.reconnectLater(closeCode);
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
    void guarded(log.error, 'websocket.definitive_unpair_fallback_wipe_failed', () =>
      this.identity.forceWipe('websocket.definitive_unpair_4001'),
    );
    // The pause is longer than the wipe.
    this.scheduleReconnect(CLOSE_CODE.REMOVED);
  }

  isConnectedWs(): boolean {
    return this.server.isOpen;
  }

  /** Also while it is still connecting. */
  hasLiveSocket(): boolean {
    return this.server.isLive;
  }

  hasReconnectScheduled(): boolean {
    return this.server.isReconnectScheduled;
  }

  cancelReconnectSchedule(): boolean {
    const wasScheduled = this.server.cancelReconnect();
    if (wasScheduled) {
      log.info('Reconexão agendada cancelada explicitamente', { attempts: this.connection.attempts });
    }
    return wasScheduled;
  }

  /** The connection has held: only now does it carry work of its own. */
  private startWork(isReconnection: boolean): void {
    guardedSync(log.error, 'Failed to start heartbeat', () => this.heartbeat.start());
    if (isReconnection) {
      log.info('Reconexão bem-sucedida - disparando callback onReconnectionSuccess');
      this.tell('onReconnectionSuccess', () => this.callbacks.onReconnectSuccess?.());
    }
    guardedSync(log.error, 'Erro ao sincronizar device profile após open', () =>
      this.deviceSync.syncIfNeeded('onopen.stable'),
    );
    this.timers.set('autoGen', () => this.pairing.autoGenerate(), AUTO_GENERATION_DELAY_MS, 'timeout');
  }

  private endWork({ code, reason, error }: ConnectionEnd): void {
    log.debug('Último heartbeat antes do close', this.heartbeat.getCloseDiagnostics());
    this.timers.clear('autoGen');
    this.heartbeat.stop();
    this.clearReauthState();
    // Nothing that fails here may keep the others from hearing of the end.
    guardedSync(log.error, 'Erro ao encerrar geração de código', () => this.pairing.onDisconnect());
    if (error !== undefined) this.tell('onConnectionError', () => this.callbacks.onError?.(error));
    this.tell('onConnectionClose', () => this.callbacks.onClose?.());
    if (!isDefinitiveUnpairClose(code, reason)) return;
    log.warn('websocket.definitive_unpair_close_4001', { reason });
    this.handleDefinitiveUnpairClose(reason);
  }

  private receive(text: string): void {
    const message = readFrame(text, {
      tvId: this.screen.tvId,
      onThrottled: (backoffMs) => this.server.demandPause(backoffMs),
    });
    if (!message) return;
    this.heartbeat.markServerActivity();
    const summary = summarizeMessage(message, this.pairing.pendingCallbacksCount > 0);
    if (summary) log.info(`Mensagem recebida: ${message.type}`, summary);
    this.pairing.handlePairingCodeResponse(message);
    this.heartbeat.handleSystemHeartbeat(message);
    this.callbacks.onMessage?.(message);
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
    this.heartbeat.start();
    this.notifyGuarded('ONLINE', 'returning_from_background');
  }

  private notifyGuarded(status: TVStatus, reason: string): void {
    guardedSync(log.warn, `Falha ao notificar ${status}`, () => this.sendStatusNotification(status, reason));
  }
}
