import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import { Listeners } from '../../lib/Listeners';
import { type Socket, SOCKET_STATE } from '../../platform';
import { isDefinitiveUnpairClose } from '../auth/despareamentoGuard';
import { getLogger } from '../logging/getLogger';
import { type Connection, isOpen, NO_CONNECTION } from './connection';
import { CLOSE_CODE, computeReconnectGuardTimeout } from './reconnect/reconnectPolicy';
import { ReconnectSchedule } from './reconnect/ReconnectSchedule';
import type { TimerManager } from './TimerManager';

const log = getLogger('web-socket');

const STABILIZATION_MS = 2000;

/** Why a connection is over, or why none came about. */
export interface ConnectionEnd {
  code: number;
  reason: string;
  /** Of a socket that failed. */
  error?: unknown;
}

/** Whoever is told here finds the record up to date, and may connect or disconnect at once. */
interface ConnectionOwner {
  onOpen(): void;
  onStable(isReconnection: boolean): void;
  onFrame(text: string): void;
  onEnd(end: ConnectionEnd): void;
  /** The pause before the next attempt is over. */
  onReconnectDue(): void;
}

/**
 * The one socket to the server, and the record of how it stands. A lost socket is followed by another after a pause.
 * One that is let go counts as ended at once, since on a dead network it would report its end only minutes later.
 */
export class ServerConnection {
  private socket: Socket | null = null;
  private record = NO_CONNECTION;
  /** How many connections have held. */
  private heldCount = 0;
  private readonly schedule: ReconnectSchedule;
  private readonly changes = new Listeners<[Connection]>((error) =>
    log.error('Erro ao comunicar estado da conexão', { error: errorText(error) }),
  );

  constructor(
    private readonly openSocket: () => Socket,
    private readonly timers: TimerManager,
    private readonly owner: ConnectionOwner,
  ) {
    this.schedule = new ReconnectSchedule(timers, () => owner.onReconnectDue());
  }

  get current(): Connection {
    return this.record;
  }

  get isOpen(): boolean {
    return isOpen(this.record) && this.socket?.readyState === SOCKET_STATE.OPEN;
  }

  /** Also while it is still connecting. */
  get isLive(): boolean {
    const readyState = this.socket?.readyState;
    return readyState === SOCKET_STATE.OPEN || readyState === SOCKET_STATE.CONNECTING;
  }

  get isReconnectScheduled(): boolean {
    return this.schedule.isArmed;
  }

  /** Returns the way to leave. */
  onChange(listener: (connection: Connection) => void): () => void {
    return this.changes.add(listener);
  }

  open(): void {
    // The platform may know of a loss that it hasn't reported yet.
    if (this.socket && !this.isLive) this.replace();
    if (this.socket) {
      const { phase, id, attempts } = this.record;
      const refusal =
        phase === 'stable'
          ? 'WebSocket já está conectado'
          : 'Reconexão já em andamento - ignorando chamada duplicada';
      log.warn(refusal, { connId: id, attempts });
      return;
    }
    try {
      this.socket = this.openSocket();
    } catch (error) {
      log.error('Erro ao criar WebSocket', { error: errorText(error) });
      this.lose({ code: CLOSE_CODE.ABNORMAL, reason: '', error });
      return;
    }
    this.listenTo(this.socket);
    this.schedule.cancel();
    const limitMs = computeReconnectGuardTimeout(this.record.attempts);
    this.timers.set('reconnectingGuard', () => this.giveUpAttempt(limitMs), limitMs, 'timeout');
    this.change({ phase: 'connecting' });
  }

  /** Throws what the platform throws. */
  send(text: string): void {
    this.socket?.send(text);
  }

  /** For good: nothing follows but at somebody's wish. */
  close(): void {
    const hadSocket = this.socket !== null;
    this.schedule.cancel();
    this.letSocketGo();
    this.change({ phase: 'closed', id: null });
    if (hadSocket) this.owner.onEnd({ code: CLOSE_CODE.NORMAL, reason: '' });
  }

  /** For a connection that is of no use any more, whatever the platform thinks of it. */
  replace(): void {
    if (this.socket) this.lose({ code: CLOSE_CODE.ABNORMAL, reason: '' });
  }

  /** Takes the place of an attempt that is already due. A live socket needs none: its end brings the next one. */
  reconnectLater(closeCode: number): void {
    if (this.socket) return;
    this.schedule.arm(closeCode, this.record);
    this.change({ phase: 'waiting', attempts: this.record.attempts + 1, id: null });
  }

  cancelReconnect(): boolean {
    const wasScheduled = this.schedule.cancel();
    if (wasScheduled) this.change({ phase: 'closed' });
    return wasScheduled;
  }

  /** Holds for the next reconnection. */
  demandPause(ms: number): void {
    this.schedule.demandPause(ms);
  }

  private listenTo(socket: Socket): void {
    const whileCurrent =
      <Event>(react: (event: Event) => void) =>
      (event: Event) => {
        if (this.socket === socket) react(event);
      };
    socket.onopen = () => {
      if (this.socket === socket) this.handleOpen();
      // A platform may finish opening a socket that was closed while it connected.
      else guardedSync(log.debug, 'Falha ao fechar socket substituído', () => socket.close());
    };
    socket.onmessage = whileCurrent(({ data }) => this.owner.onFrame(String(data)));
    socket.onerror = whileCurrent((error) => this.handleError(error, socket.readyState));
    // Some platforms report a lost connection without a code.
    socket.onclose = whileCurrent(({ code = CLOSE_CODE.ABNORMAL, reason = '' }) =>
      this.lose({ code, reason }),
    );
  }

  private handleOpen(): void {
    log.info('WebSocket conectado');
    this.schedule.markOpened();
    this.timers.clear('reconnectingGuard');
    this.timers.set('openStabilization', () => this.stabilize(), STABILIZATION_MS, 'timeout');
    this.change({ phase: 'open' });
    this.owner.onOpen();
  }

  private stabilize(): void {
    const isReconnection = this.record.attempts > 0 || this.heldCount > 0;
    this.heldCount += 1;
    const id = `${this.heldCount}-${Date.now()}`;
    log.info('Conexão WebSocket estável e pronta para uso', { connId: id });
    this.change({ phase: 'stable', attempts: 0, id });
    this.owner.onStable(isReconnection);
  }

  private handleError(error: unknown, readyState: number): void {
    log.error('Erro WebSocket', {
      error: errorText(error),
      connId: this.record.id,
      readyState,
    });
    if (this.record.phase === 'connecting') {
      log.error('Erro durante tentativa de conexão - servidor pode estar offline');
    }
    this.lose({ code: CLOSE_CODE.ABNORMAL, reason: '', error });
  }

  /** A socket may neither open nor fail. */
  private giveUpAttempt(limitMs: number): void {
    log.warn(`isReconnecting guard timeout - forcing reconnect after ${limitMs}ms`);
    this.replace();
  }

  private lose(end: ConnectionEnd): void {
    const { code, reason } = end;
    const lifetime = this.schedule.markLost(code, reason);
    log.info('WebSocket desconectado', { code, reason, connId: this.record.id, ...lifetime });
    if (isOpen(this.record)) tellCause(code);
    this.letSocketGo();
    if (isDefinitiveUnpairClose(code, reason)) this.change({ phase: 'closed', id: null });
    else this.reconnectLater(code);
    this.owner.onEnd(end);
  }

  private letSocketGo(): void {
    const { socket } = this;
    this.socket = null;
    this.timers.clear('reconnectingGuard');
    this.timers.clear('openStabilization');
    guardedSync(log.debug, 'Falha ao fechar socket', () => socket?.close());
  }

  private change(part: Partial<Connection>): void {
    const before = this.record;
    this.record = { ...before, ...part };
    const { phase, attempts, id } = this.record;
    if (phase === before.phase && attempts === before.attempts && id === before.id) return;
    this.changes.tell(this.record);
  }
}

function tellCause(code: number): void {
  if (code === CLOSE_CODE.ABNORMAL) {
    log.warn('Conexão fechada anormalmente (pode ser problema de rede ou servidor)');
  } else if (code === CLOSE_CODE.NORMAL) log.info('Conexão fechada normalmente');
  else if (code === CLOSE_CODE.GOING_AWAY) log.info('Endpoint está indo embora');
}
