import { EVENT } from '../../../constants/events';
import { guarded, guardedSync } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import { collectStorageInfo, type StorageInfo } from '../../device/deviceInfo';
import { getLogger } from '../../logging/getLogger';
import type { Screen } from '../../screen';
import { operationalFields } from '../frames/statusFields';
import { normalizeMessageType } from '../frames/incomingFrame';
import type { IncomingMessage, SocketLink } from '../socketTypes';
import type { TimerManager } from '../TimerManager';
import { HeartbeatTracker } from './HeartbeatTracker';

const log = getLogger('web-socket');

const HEARTBEAT_INTERVAL_MS = 20_000;
const WATCHDOG_INTERVAL_MS = 30_000;
/** A heartbeat this late means that the timers have been starved. */
const LATE_HEARTBEAT_MS = 40_000;
const SERVER_SILENCE_LIMIT_MS = 90_000;
const STORAGE_UPDATE_SPACING_MS = 300_000;

/** Keeps a stable connection alive, and ends one whose server is silent. */
export class HeartbeatManager {
  private readonly tracker = new HeartbeatTracker();
  private readonly sinceSent = new Stopwatch();
  private readonly sinceHeard = new Stopwatch();
  private readonly sinceStorageUpdate = new Stopwatch();

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<
      Screen,
      'tvId' | 'token' | 'isAuthenticated' | 'activity' | 'checkLoginExpiry'
    >,
    private readonly timers: TimerManager,
    private readonly replaceConnection: () => void,
    private readonly collectStorage: () => Promise<StorageInfo> = collectStorageInfo,
  ) {}

  start(): void {
    const beat = () => this.sendHeartbeat();
    const keepBeating = () => {
      this.timers.set('heartbeat', beat, HEARTBEAT_INTERVAL_MS, 'interval');
      beat();
    };
    // Screens that have connected together don't stay in step.
    this.timers.set('heartbeat', keepBeating, (1 - Math.random()) * HEARTBEAT_INTERVAL_MS, 'timeout');
    log.info('Heartbeat started via TimerManager', { intervalSeconds: HEARTBEAT_INTERVAL_MS / 1000 });
    this.startWatchdog();
    beat();
  }

  stop(): void {
    if (this.timers.clear('heartbeat')) log.debug('Heartbeat stopped');
    if (this.timers.clear('watchdog')) log.debug('Watchdog stopped');
  }

  markServerActivity(): void {
    this.sinceHeard.start();
  }

  /** Milliseconds since the last sign of life of either side, null for none. */
  getCloseDiagnostics(): { sinceServerMs: number | null; sinceClientMs: number | null } {
    const since = ({ isRunning, elapsedMs }: Stopwatch) => (isRunning ? elapsedMs : null);
    return { sinceServerMs: since(this.sinceHeard), sinceClientMs: since(this.sinceSent) };
  }

  sendHeartbeat(): void {
    if (!this.link.isConnectedWs()) return;
    void this.screen.checkLoginExpiry();
    this.sinceSent.start();
    const sentAt = Date.now();
    const requestId = HeartbeatTracker.newRequestId(sentAt);
    this.tracker.registerSent(requestId);

    const identity = this.identity();
    const connId = this.link.connection.id;
    log.debug('Enviando heartbeat', { connId, identified: 'token' in identity, requestId });
    const ts = new Date(sentAt).toISOString();
    const accepted = this.link.sendMessage({
      type: EVENT.HEARTBEAT,
      data: { ts, ...identity, ...operationalFields(this.screen.activity) },
      timestamp: ts,
      requestId,
    });
    if (accepted) {
      this.sendStorageUpdate();
    } else {
      log.warn('FIX-CLIENT-2: Heartbeat send falhou - conexão morta, forçando reconexão', { connId });
      this.replaceConnection();
    }
  }

  sendStorageUpdate(): void {
    if (!this.link.isConnectedWs() || !this.screen.isAuthenticated) return;
    if (this.sinceStorageUpdate.isWithin(STORAGE_UPDATE_SPACING_MS)) return;
    // Before collecting, so that a report that fails waits for its next turn too.
    this.sinceStorageUpdate.start();
    void guarded(log.warn, 'Failed to collect storage info', async () => {
      const { totalSpace, usedSpace, freeSpace, usedPercentage } = await this.collectStorage();
      if (!this.link.isConnectedWs()) return;
      this.send(EVENT.STORAGE_UPDATE, {
        total_space: totalSpace,
        used_space: usedSpace,
        free_space: freeSpace,
        used_percentage: usedPercentage,
      });
    });
  }

  startWatchdog(): void {
    // What lies before it, another connection or the time in the background, is no silence of this server's.
    this.markServerActivity();
    const check = () => guardedSync(log.error, 'Erro no watchdog', () => this.checkConnection());
    this.timers.set('watchdog', check, WATCHDOG_INTERVAL_MS, 'interval');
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
    const ts = new Date().toISOString();
    switch (normalizeMessageType(type)) {
      case EVENT.HEARTBEAT_REQUEST:
        if (this.tracker.shouldSendResponse()) {
          this.send(EVENT.HEARTBEAT_RESPONSE, { ts, ...this.identity() });
        } else {
          log.debug('heartbeat_response coalescido (anti-burst)');
        }
        break;
      case EVENT.PING:
        this.send(EVENT.PONG, { ts });
        break;
      case EVENT.HEARTBEAT:
      case EVENT.HEARTBEAT_RESPONSE:
      case EVENT.PONG:
        log.debug('Heartbeat/keepalive recebido', {
          type,
          requestId,
          rttMs: this.tracker.resolveResponse(requestId),
        });
        break;
    }
  }

  private checkConnection(): void {
    if (!this.link.isConnectedWs()) return;

    const silenceMs = this.sinceHeard.elapsedMs;
    if (silenceMs > SERVER_SILENCE_LIMIT_MS) {
      log.warn('Watchdog: conexão estagnada sem heartbeat do servidor, forçando reconexão', {
        silenceMs,
        thresholdMs: SERVER_SILENCE_LIMIT_MS,
      });
      this.replaceConnection();
      return;
    }
    const sinceHeartbeatMs = this.sinceSent.elapsedMs;
    if (sinceHeartbeatMs <= LATE_HEARTBEAT_MS) return;
    log.warn('Watchdog: heartbeat atrasado, enviando agora', { sinceHeartbeatMs });
    this.sendHeartbeat();
  }

  private send(type: string, data: Record<string, unknown>): void {
    this.link.sendMessage({ type, data, timestamp: new Date().toISOString() });
  }

  /** A screen that holds no token names no TV either. */
  private identity(): { token: string; tvId: string } | Record<string, never> {
    const { token, tvId } = this.screen;
    return token ? { token, tvId } : {};
  }
}
