/*
 * Keeps a failure count, a grade and a map of sent batches for one connection, and sends a
 * heartbeat every 30 seconds while that connection is marked as up. Connecting starts one interval
 * for heartbeats and one for expiring batches; disconnecting stops both and empties the map.
 * Socket errors and unsent heartbeats raise the count, acknowledgements set it back to zero, and
 * both regrade at once through gradeOf. The grade is stored rather than worked out on reading, so
 * it is as old as the last of these events.
 */
import { Stopwatch } from '../lib/Stopwatch';
import { getLogger } from './logging/getLogger';
import type { SocketLink } from './websocket/socketTypes';

/** How good the connection to the server is, as the dashboard sorts it. */
export type ConnectionQuality = 'excellent' | 'good' | 'poor' | 'unstable';

export interface HealthStatus {
  isHealthy: boolean;
  connectionQuality: ConnectionQuality;
  consecutiveFailures: number;
  /** Milliseconds since the epoch; null when none has come. */
  lastHeartbeatAck: number | null;
  queuedBatches: number;
}

interface SentBatch {
  data: unknown;
  sinceAdded: Stopwatch;
}

const HEARTBEAT_INTERVAL = 30_000;
/**
 * The third failure in a row makes the status unhealthy: 2 is still below the limit, 3 is not.
 */
const MAX_CONSECUTIVE_FAILURES = 3;
/**
 * Expiry is checked only by the 30-second sweep, so an unconfirmed batch usually goes between 120
 * and 150 seconds after it was added.
 */
const BATCH_QUEUE_TTL = 120_000;
const TTL_CLEANUP_INTERVAL = 30_000;
const MAX_BATCH_QUEUE_SIZE = 100;
/**
 * A full queue of 100 falls to 90, so the next eviction comes ten new ids later.
 */
const OLDEST_TO_REMOVE = 10;

const log = getLogger('health-check-service');

/**
 * Grades the connection by its failures and by the age of the last answer, and remembers sent batches until the server
 * has confirmed them. No socket tells it anything in this player: outages are reported as events of their own, and the
 * device's snapshots carry the grade that the dashboard has always been told, the best one.
 */
export class HealthCheckService {
  /**
   * While this is null, heartbeats are skipped without counting as failures.
   */
  private socket: Pick<SocketLink, 'sendMessage'> | null = null;
  private isActive = false;
  private connectionQuality: ConnectionQuality = 'excellent';
  private consecutiveFailures = 0;
  private readonly sinceAck = new Stopwatch();
  /** By their ids, the oldest first. */
  private readonly batches = new Map<string, SentBatch>();
  private timers: ReturnType<typeof setInterval>[] = [];

  constructor() {
    log.info('Health check service initialized');
  }

  getConnectionQuality(): ConnectionQuality {
    return this.connectionQuality;
  }

  /**
   * The time of the last answer is the wall clock minus the stopwatch's elapsed time: 5,000 ms
   * elapsed at 1,000,000 gives 995,000. Connecting starts the same stopwatch, so the field is
   * filled before the first heartbeat is acknowledged.
   */
  getHealthStatus(): HealthStatus {
    const { isActive, connectionQuality, consecutiveFailures, sinceAck, batches } = this;
    return {
      isHealthy: isActive && consecutiveFailures < MAX_CONSECUTIVE_FAILURES,
      connectionQuality,
      consecutiveFailures,
      lastHeartbeatAck: sinceAck.isRunning ? Math.round(Date.now() - sinceAck.elapsedMs) : null,
      queuedBatches: batches.size,
    };
  }

  /**
   * The disconnect handler deals with the timers and the batches; the rest clears what a mere
   * disconnect leaves standing. The socket reference stays.
   */
  prepareForOTAReload(): void {
    this.onWebSocketDisconnected();
    this.connectionQuality = 'excellent';
    this.consecutiveFailures = 0;
    this.sinceAck.reset();
    log.info('✅ Reset complete for OTA reload');
  }

  setWebSocketService(socket: Pick<SocketLink, 'sendMessage'>): void {
    this.socket = socket;
    log.info('WebSocket service integration configured');
  }

  onWebSocketConnected(): void {
    this.isActive = true;
    this.connectionQuality = 'excellent';
    this.consecutiveFailures = 0;
    this.sinceAck.start();
    log.info('WebSocket connected - starting health monitoring');
    // A second connect without a disconnect between them would otherwise overwrite the list and
    // leave the old intervals running with no handle to stop them.
    this.stopTimers();
    this.timers = [
      setInterval(() => this.sendHeartbeat(), HEARTBEAT_INTERVAL),
      setInterval(() => this.cleanupExpiredEntries(), TTL_CLEANUP_INTERVAL),
    ];
  }

  /**
   * The failure count, the grade and the time of the last answer survive until the next connect or
   * reload.
   */
  onWebSocketDisconnected(): void {
    this.isActive = false;
    this.stopTimers();
    this.batches.clear();
    log.info('WebSocket disconnected - stopping health monitoring');
  }

  onWebSocketError({ type }: { type?: string }): void {
    this.countFailure();
    const { consecutiveFailures, connectionQuality } = this;
    log.warn('WebSocket error detected', { consecutiveFailures, connectionQuality, error: type });
  }

  /**
   * An unknown id clears the failures too, since any confirmation shows that the server answers.
   * The stopwatch is left alone, so the age of the last heartbeat answer can still hold the grade
   * down.
   */
  onBatchAcknowledged(batchId: string): void {
    if (this.batches.delete(batchId)) log.debug('Batch acknowledged', { batchId });
    this.forgetFailures();
  }

  onHeartbeatAcknowledged(): void {
    // Must come before the failures are forgotten, because the regrading there reads this
    // stopwatch.
    this.sinceAck.start();
    this.forgetFailures();
    log.debug('Heartbeat acknowledged');
  }

  addToBatchQueue(batchId: string, data: unknown): void {
    // Making room before the insert keeps the map at 100 entries or fewer.
    if (this.batches.size >= MAX_BATCH_QUEUE_SIZE) this.cleanupOldestEntries();
    const sinceAdded = new Stopwatch();
    sinceAdded.start();
    // Its old place would make a batch that is sent again look older than it is.
    this.batches.delete(batchId);
    // The id was just removed, so this puts it at the end of the map, which keeps the insertion
    // order that the eviction of the oldest relies on.
    this.batches.set(batchId, { data, sinceAdded });
  }

  private sendHeartbeat(): void {
    if (!this.socket || !this.isActive) return;
    const isSent = this.socket.sendMessage({
      type: 'health_heartbeat',
      timestamp: new Date().toISOString(),
      data: {
        quality: this.connectionQuality,
        consecutiveFailures: this.consecutiveFailures,
        queuedBatches: this.batches.size,
      },
    });
    // A heartbeat that was sent proves nothing yet: earlier failures stay counted until an
    // acknowledgement comes.
    if (isSent) {
      log.debug('Heartbeat sent');
      return;
    }
    this.countFailure();
    log.warn('Failed to send heartbeat');
  }

  private countFailure(): void {
    this.consecutiveFailures += 1;
    this.updateConnectionQuality();
  }

  private forgetFailures(): void {
    this.consecutiveFailures = 0;
    this.updateConnectionQuality();
  }

  private updateConnectionQuality(): void {
    const timeSinceLastAck = this.sinceAck.elapsedMs;
    this.connectionQuality = gradeOf(this.consecutiveFailures, timeSinceLastAck);
    const { connectionQuality: quality, consecutiveFailures } = this;
    log.debug('Connection quality updated', { quality, consecutiveFailures, timeSinceLastAck });
  }

  private cleanupExpiredEntries(): void {
    const expired = [...this.batches].filter(([, { sinceAdded }]) => sinceAdded.elapsedMs > BATCH_QUEUE_TTL);
    for (const [batchId] of expired) this.batches.delete(batchId);
    if (expired.length === 0) return;
    const counts = { removedCount: expired.length, remainingSize: this.batches.size };
    log.debug('TTL cleanup removed expired entries', counts);
  }

  private cleanupOldestEntries(): void {
    log.warn('Batch queue size limit reached, cleaning oldest entries', {
      currentSize: this.batches.size,
      maxSize: MAX_BATCH_QUEUE_SIZE,
    });
    for (const batchId of [...this.batches.keys()].slice(0, OLDEST_TO_REMOVE)) this.batches.delete(batchId);
  }

  private stopTimers(): void {
    this.timers.forEach(clearInterval);
    this.timers = [];
  }
}

/**
 * Tries the grades from best to worst, and both the failures and the age must fit. The age limits
 * are 60, 90 and 150 seconds: one failure at 70 seconds is "good", none at 100 seconds is "poor",
 * and three failures are "unstable" at any age.
 */
function gradeOf(failures: number, msSinceAck: number): ConnectionQuality {
  const isYoungerThan = (beats: number) => msSinceAck < beats * HEARTBEAT_INTERVAL;
  if (failures === 0 && isYoungerThan(2)) return 'excellent';
  if (failures <= 1 && isYoungerThan(3)) return 'good';
  if (failures <= 2 && isYoungerThan(5)) return 'poor';
  return 'unstable';
}

export const healthCheckService = new HealthCheckService();
