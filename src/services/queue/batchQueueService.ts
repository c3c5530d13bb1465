import * as v from 'valibot';

import { EVENT } from '../../constants/events';
import { asText } from '../../lib/records';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { screen, type Screen } from '../screen';
import { isBatchEligible, StreamingMode } from './batchEligibility';
import { PersistentQueueCore } from './PersistentQueueCore';

const log = getLogger('batch-queue-service');

const FLUSH_INTERVAL_MS = 300_000;
const EVENT_TTL_MS = 86_400_000;
const MAX_QUEUE_SIZE = 500;
const MAX_SEND_ATTEMPTS = 3;

const itemSchema = v.object({
  id: v.string(),
  type: v.string(),
  data: v.record(v.string(), v.unknown()),
  createdAt: v.string(),
  /** Failed sends of the batches that carried it. */
  attempts: v.number(),
});

export type BatchQueueItem = v.InferOutput<typeof itemSchema>;

type EventData = BatchQueueItem['data'];

/** The data of a "batch_events" message. */
export interface EventBatch {
  events: { type: string; data: EventData; timestamp: string }[];
  count: number;
  sent_at: string;
}

/** Holds the screen's status events while no dashboard watches, and sends the latest of each kind together. */
export class BatchQueueService {
  private readonly queue: PersistentQueueCore<BatchQueueItem>;
  /** The one record of whether somebody watches. It ends with the connection, so it isn't stored. */
  private streamingMode: StreamingMode = StreamingMode.IDLE;
  private periodicFlush: ReturnType<typeof setInterval> | null = null;
  private isInitialized = false;
  private isFlushing = false;

  constructor(
    storage: KeyValueStore = device.storage,
    private readonly owner: Pick<Screen, 'canReport' | 'token' | 'send'> = screen,
  ) {
    this.queue = new PersistentQueueCore<BatchQueueItem>(
      {
        storageKey: ACCOUNT_KEYS.BATCH_EVENT_QUEUE,
        itemSchema,
        maxSize: MAX_QUEUE_SIZE,
        ttlMs: EVENT_TTL_MS,
        loggerName: 'batch-queue-service',
        keyOf: coalescingKey,
      },
      storage,
    );
  }

  async initialize(): Promise<void> {
    if (this.isInitialized) return;
    await this.queue.initialize();
    if (this.isInitialized) return;
    this.isInitialized = true;
    log.info('Queue loaded from storage', { count: this.queue.size });
    this.startPeriodicFlush();
  }

  getStreamingMode(): StreamingMode {
    return this.streamingMode;
  }

  setStreamingMode(mode: StreamingMode): void {
    if (mode === this.streamingMode) return;
    log.info(`Streaming mode changed: ${this.streamingMode} -> ${mode}`);
    this.streamingMode = mode;
    if (mode === StreamingMode.STREAMING && this.queue.size > 0) void this.flush();
  }

  shouldBatchEvent(type: string): boolean {
    return this.streamingMode === StreamingMode.IDLE && isBatchEligible(type);
  }

  /** False when events of this type are never held. */
  async enqueue(type: string, { token: _token, ...data }: EventData): Promise<boolean> {
    await this.initialize();
    if (!isBatchEligible(type)) return false;
    const item = {
      id: PersistentQueueCore.generateId(),
      type,
      data,
      createdAt: new Date().toISOString(),
      attempts: 0,
    };
    await this.queue.add(item, 'coalesce');
    log.debug(`Event enqueued: ${type}`, { count: this.queue.size });
    return true;
  }

  /** Returns the number of events sent. */
  async flush(): Promise<number> {
    await this.initialize();
    if (this.isFlushing) {
      log.debug('flush() blocked: already flushing');
      return 0;
    }
    if (this.queue.size === 0 || !this.owner.canReport) return 0;

    this.isFlushing = true;
    try {
      return await this.send();
    } finally {
      this.isFlushing = false;
    }
  }

  startPeriodicFlush(): void {
    this.stopPeriodicFlush();
    this.periodicFlush = setInterval(() => {
      if (this.streamingMode === StreamingMode.IDLE && this.queue.size > 0) void this.flush();
    }, FLUSH_INTERVAL_MS);
  }

  stopPeriodicFlush(): void {
    if (this.periodicFlush) clearInterval(this.periodicFlush);
    this.periodicFlush = null;
  }

  getPendingCount(): number {
    return this.queue.size;
  }

  /** Forgets what is held, so that a new owner's account never hears of the old one's screen. */
  clear(): Promise<void> {
    return this.queue.clear();
  }

  /** Rests until the next event or flush; what is held stays. */
  async destroy(): Promise<void> {
    this.stopPeriodicFlush();
    this.isInitialized = false;
    await this.queue.persist();
    log.info('Service destroyed');
  }

  private async send(): Promise<number> {
    const held = this.queue.items;
    if (this.owner.send(EVENT.BATCH_EVENTS, buildBatch(held, this.owner.token))) {
      await this.queue.clearItemsKeepMeta();
      log.info('Batch sent successfully', { count: held.length });
      return held.length;
    }
    log.warn('Batch send failed - events remain in queue', { count: held.length });
    const retried = held.map((item) => ({ ...item, attempts: item.attempts + 1 }));
    await this.queue.replaceItems(retried.filter(({ attempts }) => attempts < MAX_SEND_ATTEMPTS));
    return 0;
  }
}

/** Of events with the same key only the latest is held. */
function coalescingKey({ type, data }: BatchQueueItem): string {
  if (type !== EVENT.MEDIA_PLAYING) return type;
  return `${type}:${asText(data['id']) ?? asText(data['media_id']) ?? ''}`;
}

/** Notices that go out with a token are held without it, since what is held lies in plain storage. */
function buildBatch(held: readonly BatchQueueItem[], token: string | null): EventBatch {
  return {
    events: held.map(({ type, data, createdAt }) => ({
      type,
      data: type === EVENT.TV_STATUS_NOTIFY && token ? { ...data, token } : data,
      timestamp: createdAt,
    })),
    count: held.length,
    sent_at: new Date().toISOString(),
  };
}

export const batchQueueService = new BatchQueueService();
