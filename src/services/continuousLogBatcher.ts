import { errorText } from '../lib/errorText';
import { asRecord } from '../lib/records';
import { device, type KeyValueStore } from '../platform';
import { LogBufferService, type LogEntry } from './logBuffer';
import { getLogger } from './logging/getLogger';
import { isProbativeTag, logPriority } from './logging/logPolicy';
import { metricsBatcher, type MetricsBatcher } from './metricsBatcher';
import { ACCOUNT_KEYS } from './persistence/storedKeys';
import { PersistentQueueCore } from './queue/PersistentQueueCore';
import { screen } from './screen';
import { LogEndpoint } from './telemetry/logs/LogEndpoint';
import { LogUploadItemSchema, type LogUploadItem } from './telemetry/logs/LogUploadItem';
import { BatchSender } from './telemetry/uploads/BatchSender';
import { isRefusedByServer, mayBeRefusal } from './telemetry/uploads/isRefusedByServer';

const LOGGER_NAME = 'log-upload';
const OWN_TAG = LOGGER_NAME.toUpperCase();

const BATCH = { maxItems: 50, maxMillis: 15_000 };
const MAX_RETRIES = 5;
const MAX_BUFFER = 10_000;
/** Room for a full queue of usual lines, as long as the proofs of play don't need it. */
const MAX_TOTAL_BYTES_WITH_PROOFS = 4_000_000;
/** In an outage the same few errors come every half minute: they must not push out what was said once. */
const PRIORITY_REPEATED = 0;
const MOST_REMEMBERED = 1000;
/** A line that a power cut sends a second time has the same id, and costs nobody anything. */
const REMOVAL_DELAY_MS = 60_000;
const WEEK_MS = 604_800_000;
const FAULTS_TO_DROP = 20;

/** The log of an outage leaves at a pace that the server bears from all screens at once. */
const BACKLOG_PAUSE_MS = 10_000;
const JITTER_MS = 250;

/**
 * "later": nothing is wrong with the batch. "refused": our server itself won't have it. "stumbled": it has failed, perhaps
 * over this batch.
 */
type Outcome = 'taken' | 'later' | 'failed' | 'stumbled' | 'refused';

const log = getLogger(LOGGER_NAME);

/** Brings every line of the log to the server, so that a screen's history is there when somebody asks for it. */
export class ContinuousLogBatcher extends BatchSender<LogUploadItem> {
  private unsubscribe: (() => void) | null = null;
  /** How many lost lines the server knows of. */
  private declaredDropped = 0;
  /** What was said since the last success. */
  private readonly said = new Set<string>();
  /** The line at the front, and how often it has failed right after another one had passed. */
  private suspect: { id: string | undefined; faults: number } = { id: undefined, faults: 0 };

  constructor(
    private readonly buffer: Pick<LogBufferService, 'subscribe'> = LogBufferService.getInstance(),
    private readonly endpoint: Pick<LogEndpoint, 'upload'> = new LogEndpoint(),
    storage: KeyValueStore = device.storage,
    proofs: Pick<MetricsBatcher, 'queuedBytes'> = metricsBatcher,
  ) {
    super(
      new PersistentQueueCore<LogUploadItem>(
        {
          storageKey: ACCOUNT_KEYS.LOGS_UPLOAD_QUEUE,
          itemSchema: LogUploadItemSchema,
          maxSize: MAX_BUFFER,
          maxTotalBytes: MAX_TOTAL_BYTES_WITH_PROOFS,
          takenBytes: () => proofs.queuedBytes,
          ttlMs: WEEK_MS,
          priorityOf: ({ log: line, isRepeated }) => (isRepeated ? PRIORITY_REPEATED : logPriority(line)),
          isUrgent: ({ log: { level }, isRepeated }) => level === 'error' && !isRepeated,
          removalDelayMs: REMOVAL_DELAY_MS,
          loggerName: LOGGER_NAME,
        },
        storage,
      ),
      BATCH,
    );
  }

  /** Lines that never reached the server, and never will. */
  get droppedCount(): number {
    return this.queue.totalDropped;
  }

  /** To be called at every connection. */
  async start(): Promise<void> {
    await this.queue.initialize();
    this.unsubscribe ??= this.buffer.subscribe((entry) => this.enqueue(entry));
    const { size, totalDropped } = this.queue;
    if (size > 0) {
      log.info('Logs persistidos recuperados', { size });
      this.scheduleTimer();
    } else if (totalDropped > 0) {
      log.warn('Lacuna de logs pendente de declaracao', { totalDropped });
      void this.declarePendingGap();
    }
  }

  enqueue(entry: LogEntry): void {
    // A line about the upload would be uploaded, which gives another line, and so on for ever.
    if (!entry.id || entry.tag === OWN_TAG) return;
    // What it does without an account is no business of the one that it may get.
    if (screen.isOnItsOwn) return;
    void this.hold(entry);
  }

  /** Tells the server of lost lines when there are no others to send with the count. */
  async declarePendingGap(): Promise<boolean> {
    const { totalDropped } = this.queue;
    if (totalDropped <= this.declaredDropped) return false;
    try {
      if ((await this.endpoint.upload([], totalDropped)) === undefined) return false;
    } catch {
      // The next connection or batch tells it.
      return false;
    }
    this.declaredDropped = totalDropped;
    log.info('Lacuna de logs declarada ao servidor', { totalDropped });
    return true;
  }

  override async destroy(): Promise<void> {
    this.unsubscribe?.();
    this.unsubscribe = null;
    this.declaredDropped = 0;
    await super.destroy();
  }

  override async clear(): Promise<void> {
    this.declaredDropped = 0;
    await super.clear();
  }

  protected async sendBatch(): Promise<void> {
    const batch = this.queue.takeFront(this.batchLimit);
    const outcome = await this.send(batch);
    if (outcome === 'taken') {
      await this.remove(batch);
      this.said.clear();
      this.noteSuccess();
      if (this.queue.size > 0) this.pause(BACKLOG_PAUSE_MS * (0.5 + Math.random()));
      return;
    }
    if (outcome !== 'later') this.batchLimit = Math.ceil(batch.length / 2);
    const isSuspect = batch.length === 1 && this.failures >= MAX_RETRIES;
    if (isSuspect && (outcome === 'refused' || (outcome === 'stumbled' && (await this.isFaulty(batch))))) {
      // One line that the server won't have must not keep back the others for ever.
      await this.remove(batch);
      await this.queue.countExternalDrop(1);
    }
    this.pauseLonger(JITTER_MS);
  }

  /** Whether others pass, and it never does. A few times, that may be the chance of a half-broken server. */
  private async isFaulty(first: readonly LogUploadItem[]): Promise<boolean> {
    const id = first[0]?.id;
    if (this.suspect.id !== id) this.suspect = { id, faults: 0 };
    for (let i = 0; i < MAX_RETRIES; i += 1) {
      // Any of them: the next one may be faulty, too.
      const position = 1 + Math.floor(Math.random() * (this.queue.size - 1));
      const other = this.queue.items.slice(position, position + 1);
      if (other.length === 0 || (await this.send(other)) !== 'taken') return false;
      await this.remove(other);
      const outcome = await this.send(first);
      if (outcome === 'taken') await this.remove(first);
      if (outcome !== 'stumbled') return false;
      this.suspect.faults += 1;
      if (this.suspect.faults >= FAULTS_TO_DROP) return true;
    }
    return false;
  }

  private async hold(entry: LogEntry): Promise<void> {
    const createdAt = new Date().toISOString();
    const isRepeated = this.isRepeated(entry);
    await this.queue.add({
      id: PersistentQueueCore.generateId(),
      createdAt,
      log: entry,
      ...(isRepeated && { isRepeated }),
    });
    await this.sendSoon();
  }

  private isRepeated({ level, tag, message }: LogEntry): boolean {
    // Each of these proves something of its own.
    if (isProbativeTag(tag)) return false;
    const text = `${level} ${tag} ${message}`;
    if (this.said.has(text)) return true;
    if (this.said.size >= MOST_REMEMBERED) this.said.clear();
    this.said.add(text);
    return false;
  }

  private async send(batch: readonly LogUploadItem[]): Promise<Outcome> {
    const { totalDropped } = this.queue;
    const lines = batch.map((item) => item.log);
    try {
      const reply = await this.endpoint.upload(lines, totalDropped);
      if (reply === undefined) return 'later';
      const { success } = asRecord(reply);
      if (success === false) {
        log.warn('Lote de logs recusado pelo servidor (rate limit)', { kept: batch.length });
        return 'later';
      }
      if (success !== true) throw new Error(`Resposta inesperada do servidor: ${JSON.stringify(reply)}`);
      this.declaredDropped = totalDropped;
      return 'taken';
    } catch (error) {
      const attempt = this.failures + 1;
      log.warn('Falha ao enviar logs — aplicando backoff', { error: errorText(error), attempt });
      if (isRefusedByServer(error)) return 'refused';
      return mayBeRefusal(error) ? 'stumbled' : 'failed';
    }
  }

  /** By id: the queue may have changed while they were on their way. */
  private async remove(batch: readonly LogUploadItem[]): Promise<void> {
    const ids = new Set(batch.map(({ id }) => id));
    await this.queue.removeWhere(({ id }) => ids.has(id));
  }
}

export const continuousLogBatcher = new ContinuousLogBatcher();
