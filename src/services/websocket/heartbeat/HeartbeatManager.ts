import { EVENT } from '../../../constants/events';
import { guarded, guardedSync } from '../../../lib/guarded';
import { isWithin } from '../../../lib/isWithin';
import { collectStorageInfo, type StorageInfo } from '../../device/deviceInfo';
import { getLogger } from '../../logging/getLogger';
import { operationalFields } from '../frames/statusFields';
import { normalizeMessageType } from '../incomingFrame';
import type { IncomingMessage, SocketAuthInfo, SocketEnvelope, TVOperationalSnapshot } from '../socketTypes';
import type { TimerManager } from '../TimerManager';
import { HeartbeatTracker } from './HeartbeatTracker';

const log = getLogger('web-socket');

const HEARTBEAT_INTERVAL_MS = 20_000;
const WATCHDOG_INTERVAL_MS = 30_000;
/** A heartbeat this late means that the timers have been starved. */
const LATE_HEARTBEAT_MS = 40_000;
const SERVER_SILENCE_LIMIT_MS = 90_000;
const STORAGE_UPDATE_SPACING_MS = 300_000;

export interface HeartbeatManagerHost {
  timerManager: TimerManager;
  isConnected(): boolean;
  isAuthenticated(): boolean;
  getConnId(): string | null;
  getAuthInfo(): SocketAuthInfo | undefined;
  getTVState(): TVOperationalSnapshot | undefined;
  sendMessage(envelope: SocketEnvelope): boolean;
  closeSocket(): void;
}

/** Keeps a stable connection alive, and ends one whose server has fallen silent. */
export class HeartbeatManager {
  private readonly tracker = new HeartbeatTracker();
  private lastHeartbeatSentAt = 0;
  private lastServerHeartbeatAt = 0;
  private lastStorageUpdateAt = 0;

  constructor(
    private readonly host: HeartbeatManagerHost,
    private readonly collectStorage: () => Promise<StorageInfo> = collectStorageInfo,
  ) {}

  get lastServerActivityAt(): number {
    return this.lastServerHeartbeatAt;
  }

  start(): void {
    this.host.timerManager.set('heartbeat', () => this.sendHeartbeat(), HEARTBEAT_INTERVAL_MS, 'interval');
    log.info('Heartbeat started via TimerManager', { intervalSeconds: HEARTBEAT_INTERVAL_MS / 1000 });
    this.sendHeartbeat();
    this.startWatchdog();
  }

  stop(): void {
    if (this.host.timerManager.clear('heartbeat')) log.debug('Heartbeat stopped');
    if (this.host.timerManager.clear('watchdog')) log.debug('Watchdog stopped');
  }

  reset(): void {
    this.lastHeartbeatSentAt = 0;
    this.lastServerHeartbeatAt = 0;
    this.tracker.reset();
  }

  markServerActivity(at = Date.now()): void {
    this.lastServerHeartbeatAt = at;
  }

  /** Milliseconds since the last sign of life of either side, null for none. */
  getCloseDiagnostics(now = Date.now()): { sinceServerMs: number | null; sinceClientMs: number | null } {
    const since = (at: number) => (at === 0 ? null : now - at);
    return {
      sinceServerMs: since(this.lastServerHeartbeatAt),
      sinceClientMs: since(this.lastHeartbeatSentAt),
    };
  }

  sendHeartbeat(): void {
    if (!this.host.isConnected()) return;
    const sentAt = Date.now();
    this.lastHeartbeatSentAt = sentAt;
    const requestId = HeartbeatTracker.newRequestId(sentAt);
    this.tracker.registerSent(requestId, sentAt);

    const identity = this.identity();
    const connId = this.host.getConnId();
    log.debug('Enviando heartbeat', {
      connId,
      lastServerAt: this.lastServerHeartbeatAt,
      identified: 'token' in identity,
      requestId,
    });
    const ts = new Date(sentAt).toISOString();
    const accepted = this.host.sendMessage({
      type: EVENT.HEARTBEAT,
      data: { ts, ...identity, ...operationalFields(this.host.getTVState()) },
      timestamp: ts,
      requestId,
    });
    if (accepted) {
      this.sendStorageUpdate();
    } else {
      log.warn('FIX-CLIENT-2: Heartbeat send falhou - conexão morta, forçando reconexão', { connId });
      this.host.closeSocket();
    }
  }

  sendStorageUpdate(): void {
    if (!this.host.isConnected() || !this.host.isAuthenticated()) return;
    const now = Date.now();
    if (isWithin(STORAGE_UPDATE_SPACING_MS, now - this.lastStorageUpdateAt)) return;
    // Before collecting, so that a report that fails waits for its next turn too.
    this.lastStorageUpdateAt = now;
    void guarded(log.warn, 'Failed to collect storage info', async () => {
      const { totalSpace, usedSpace, freeSpace, usedPercentage } = await this.collectStorage();
      if (!this.host.isConnected()) return;
      this.send(EVENT.STORAGE_UPDATE, {
        total_space: totalSpace,
        used_space: usedSpace,
        free_space: freeSpace,
        used_percentage: usedPercentage,
      });
    });
  }

  startWatchdog(): void {
    const check = () => guardedSync(log.error, 'Erro no watchdog', () => this.checkConnection());
    this.host.timerManager.set('watchdog', check, WATCHDOG_INTERVAL_MS, 'interval');
    log.info('Watchdog started via TimerManager', {
      intervalSeconds: WATCHDOG_INTERVAL_MS / 1000,
      thresholdSeconds: SERVER_SILENCE_LIMIT_MS / 1000,
    });
  }

  /** Sees every accepted message and answers those that ask whether the screen is there. */
  handleSystemHeartbeat(message: IncomingMessage): void {
    guardedSync(log.error, 'Error handling heartbeat message', () => this.answer(message));
  }

  private answer({ type, requestId }: IncomingMessage): void {
    const now = Date.now();
    switch (normalizeMessageType(type)) {
      case EVENT.HEARTBEAT_REQUEST:
        this.markServerActivity(now);
        if (this.tracker.shouldSendResponse(now)) {
          this.send(EVENT.HEARTBEAT_RESPONSE, { ts: new Date(now).toISOString(), ...this.identity() });
        } else {
          log.debug('heartbeat_response coalescido (anti-burst)');
        }
        break;
      case EVENT.PING:
        this.send(EVENT.PONG, { ts: new Date(now).toISOString() });
        break;
      case EVENT.HEARTBEAT:
      case EVENT.HEARTBEAT_RESPONSE:
      case EVENT.PONG:
        this.markServerActivity(now);
        log.debug('Heartbeat/keepalive recebido', {
          type,
          requestId,
          rttMs: this.tracker.resolveResponse(requestId, now),
        });
        break;
    }
  }

  private checkConnection(): void {
    if (!this.host.isConnected()) return;

    const sinceHeartbeatMs = Date.now() - this.lastHeartbeatSentAt;
    if (this.lastHeartbeatSentAt > 0 && sinceHeartbeatMs > LATE_HEARTBEAT_MS) {
      log.warn('Watchdog: heartbeat atrasado, enviando agora', { sinceHeartbeatMs });
      this.sendHeartbeat();
    }

    // A server that has never spoken isn't taken for one that has fallen silent.
    if (this.lastServerHeartbeatAt === 0) return;
    const now = Date.now();
    // After the clock was set back, a silence would not count until it has caught up.
    if (this.lastServerHeartbeatAt > now) this.markServerActivity(now);
    const silenceMs = now - this.lastServerHeartbeatAt;
    if (silenceMs <= SERVER_SILENCE_LIMIT_MS) return;
    log.warn('Watchdog: conexão estagnada sem heartbeat do servidor, forçando reconexão', {
      silenceMs,
      thresholdMs: SERVER_SILENCE_LIMIT_MS,
    });
    guardedSync(log.debug, 'Falha ao fechar conexão estagnada', () => this.host.closeSocket());
  }

  private send(type: string, data: Record<string, unknown>): void {
    this.host.sendMessage({ type, data, timestamp: new Date().toISOString() });
  }

  /** A screen that holds no token names no TV either. */
  private identity(): { token: string; tvId: string } | Record<string, never> {
    const info = this.host.getAuthInfo();
    return info?.token ? { token: info.token, tvId: info.tvId } : {};
  }
}
