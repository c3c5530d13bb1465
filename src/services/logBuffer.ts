/**
 * The latest log lines in memory. Observers hear of each new one, and while somebody watches this screen's log on the
 * dashboard, the matching ones travel there in small batches.
 */
import { EVENT } from '../constants/events';
import { Listeners } from '../lib/Listeners';
import type { LogLevel } from './logging/logPolicy';
import { matchesFilters, type LogStreamFilters } from './logging/logStreamFilters';
import { safeSerialize } from './logging/logText';

export type { LogStreamFilters };

export interface LogEntry {
  id: string;
  /** ISO 8601, UTC. */
  timestamp: string;
  level: LogLevel;
  tag: string;
  message: string;
  /** The masked context, `_boot` and `_session`. */
  data: Record<string, unknown>;
}

export interface LogFrame {
  type: typeof EVENT.TV_LOG_BATCH | typeof EVENT.TV_LOG_BUFFER;
  data: {
    session_id: string;
    admin_connection_id: string;
    logs: LogEntry[];
    /** True for the history that a new session gets first. */
    is_buffer: boolean;
    timestamp: string;
  };
}

export interface LogFrameSender {
  /** True only when the frame went out. Never throws. */
  sendMessage(frame: LogFrame): boolean;
}

interface LiveSession {
  id: string;
  adminConnectionId: string;
  filters: LogStreamFilters | null;
}

interface StoredEntry {
  entry: LogEntry;
  bytes: number;
}

const DEFAULTS = {
  maxEntries: 500,
  maxMemoryBytes: 5 * 1024 * 1024,
  batchSize: 20,
  batchIntervalMs: 100,
};

const BYTES_WHEN_UNKNOWN = 500;

export class LogBufferService {
  static readonly MAX_PENDING_BATCH = 200;
  private static instance: LogBufferService | null = null;

  static getInstance(): LogBufferService {
    this.instance ??= new LogBufferService();
    return this.instance;
  }

  private readonly config: typeof DEFAULTS;
  /** Oldest first. */
  private ring: StoredEntry[] = [];
  private ringBytes = 0;
  private lastId = 0;
  private readonly observers = new Listeners<[LogEntry]>();

  private sender: LogFrameSender | null = null;
  private session: LiveSession | null = null;
  private pending: LogEntry[] = [];
  private flushTimer: ReturnType<typeof setTimeout> | null = null;
  private isSending = false;

  constructor(config: Partial<typeof DEFAULTS> = {}) {
    this.config = { ...DEFAULTS, ...config };
  }

  addLog(line: Omit<LogEntry, 'id'>): void {
    this.lastId += 1;
    const entry = { id: `${Date.now()}-${this.lastId.toString(36)}`, ...line };
    this.store(entry);
    this.observers.tell(entry);
    if (this.session && matchesFilters(entry, this.session.filters)) this.addToPendingBatch(entry);
  }

  /** Returns the way to leave. */
  subscribe(observer: (entry: LogEntry) => void): () => void {
    return this.observers.add(observer);
  }

  getRecentLogs(filters: LogStreamFilters | null = null): LogEntry[] {
    return this.ring.map(({ entry }) => entry).filter((entry) => matchesFilters(entry, filters));
  }

  clearBuffer(): void {
    this.ring = [];
    this.ringBytes = 0;
  }

  setWebSocketService(sender: LogFrameSender): void {
    this.sender = sender;
  }

  startStreaming(
    sessionId: string,
    adminConnectionId: string,
    filters: LogStreamFilters | null = null,
  ): void {
    this.stopStreaming();
    this.session = { id: sessionId, adminConnectionId, filters };
  }

  stopStreaming(): void {
    this.flushBatch();
    this.cancelFlushTimer();
    this.session = null;
    this.pending = [];
  }

  /** The history for a session that has just begun. */
  sendBufferedLogs(): void {
    if (!this.session || !this.sender) return;
    const history = this.getRecentLogs(this.session.filters);
    if (history.length === 0 || !this.sendLogMessage(EVENT.TV_LOG_BUFFER, history)) return;
    // What was written since the session began is in the history too.
    this.pending = this.pending.filter((entry) => !history.includes(entry));
  }

  isCurrentlyStreaming(): boolean {
    return this.session !== null;
  }

  getSessionId(): string | null {
    return this.session?.id ?? null;
  }

  getAdminConnectionId(): string | null {
    return this.session?.adminConnectionId ?? null;
  }

  getStats() {
    return {
      entryCount: this.ring.length,
      estimatedMemoryBytes: this.ringBytes,
      isStreaming: this.isCurrentlyStreaming(),
      sessionId: this.getSessionId(),
    };
  }

  private store(entry: LogEntry): void {
    const bytes = makeSendable(entry);
    const { maxEntries, maxMemoryBytes } = this.config;
    while (
      this.ring.length > 0 &&
      (this.ringBytes + bytes > maxMemoryBytes || this.ring.length >= maxEntries)
    ) {
      this.ringBytes -= this.ring.shift()?.bytes ?? 0;
    }
    this.ring.push({ entry, bytes });
    this.ringBytes += bytes;
  }

  private addToPendingBatch(entry: LogEntry): void {
    this.pending = this.pending.slice(1 - LogBufferService.MAX_PENDING_BATCH);
    this.pending.push(entry);
    // The socket logs every frame that it sends. Those lines wait for the next one that has another cause; a frame of
    // their own would give rise to another line, and so on for ever.
    if (this.isSending) return;
    if (this.pending.length >= this.config.batchSize) this.flushBatch();
    else this.flushTimer ??= setTimeout(() => this.flushBatch(), this.config.batchIntervalMs);
  }

  private flushBatch(): void {
    this.cancelFlushTimer();
    const { session, pending } = this;
    if (!session || pending.length === 0) return;

    // Lines that arrive while this batch is being sent start the next one.
    this.pending = [];
    if (this.sendLogMessage(EVENT.TV_LOG_BATCH, pending) || this.session !== session) return;
    const unsent = [...pending, ...this.pending];
    const { batchSize } = this.config;
    this.pending = unsent.length > 3 * batchSize ? unsent.slice(-batchSize) : unsent;
  }

  private cancelFlushTimer(): void {
    if (this.flushTimer) clearTimeout(this.flushTimer);
    this.flushTimer = null;
  }

  private sendLogMessage(type: LogFrame['type'], logs: LogEntry[]): boolean {
    if (!this.sender || !this.session?.id || !this.session.adminConnectionId) return false;
    const data = {
      session_id: this.session.id,
      admin_connection_id: this.session.adminConnectionId,
      logs,
      is_buffer: type === EVENT.TV_LOG_BUFFER,
      timestamp: new Date().toISOString(),
    };
    this.isSending = true;
    const isSent = this.sender.sendMessage({ type, data });
    this.isSending = false;
    return isSent;
  }
}

/** The entry's estimated size. A field that JSON can't hold would block every later frame: it takes the printed form. */
function makeSendable(entry: LogEntry): number {
  try {
    return JSON.stringify(entry).length * 2;
  } catch {
    for (const [name, value] of Object.entries(entry.data)) {
      if (typeof value !== 'object' && typeof value !== 'bigint') continue;
      entry.data[name] = JSON.parse(safeSerialize(value)) as unknown;
    }
    return BYTES_WHEN_UNKNOWN;
  }
}
