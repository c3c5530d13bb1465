import * as v from 'valibot';

import { errorText } from '../../../lib/errorText';
import { asRecord, isRecord } from '../../../lib/records';
import { device, type KeyValueStore } from '../../../platform';
import { httpService, type HttpService } from '../../http/httpService';
import { getLogger, type TaggedLogger } from '../../logging/getLogger';
import { PersistentQueueCore } from '../../queue/PersistentQueueCore';
import { screen, type Screen } from '../../screen';
import { BatchSender } from './BatchSender';
import { isRefusedByServer } from './isRefusedByServer';
import type { UploaderTraits } from './uploaderTraits';

interface Queued<Event> {
  id: string;
  createdAt: string;
  event: Event;
}

/** Without an account, nothing is gathered for one. */
type Owner = Pick<Screen, 'token'> & Partial<Pick<Screen, 'isOnItsOwn'>>;

/** What an uploader works with; a test hands in its own. */
export type UploaderSurroundings = [
  storage?: KeyValueStore,
  owner?: Owner,
  http?: Pick<HttpService, 'postJson'>,
];

const REFUSALS_TO_DROP = 5;

/**
 * Carries small events to the server in batches. What the server hasn't confirmed stays queued, over restarts and days
 * without a network.
 */
export class BatchUploader<Event extends object> extends BatchSender<Queued<Event>> {
  /** The event that was refused last, though others passed. */
  private refused = { id: '', times: 0 };
  private readonly log: TaggedLogger;
  private readonly owner: Owner;
  private readonly http: Pick<HttpService, 'postJson'>;

  constructor(
    private readonly traits: UploaderTraits<Event>,
    ...[storage = device.storage, owner = screen, http = httpService]: UploaderSurroundings
  ) {
    const { loggerName, storageKey, eventSchema, maxBuffer, maxTotalBytes, ttlMs } = traits;
    super(
      new PersistentQueueCore<Queued<Event>>(
        {
          storageKey,
          itemSchema: v.object({ id: v.string(), createdAt: v.string(), event: eventSchema }),
          maxSize: maxBuffer,
          ...(maxTotalBytes !== undefined && { maxTotalBytes }),
          ttlMs,
          loggerName,
        },
        storage,
      ),
      traits,
    );
    this.log = getLogger(loggerName);
    this.owner = owner;
    this.http = http;
  }

  /** Called at every connection: what waited goes out soon after it. */
  async initialize(): Promise<void> {
    await this.queue.initialize();
    const { size } = this.queue;
    if (size === 0) return;
    this.log.info(this.traits.texts.recovered, { size });
    this.scheduleTimer();
  }

  enqueue(event: Event): void {
    const { requiredField, complete } = this.traits;
    if (!event[requiredField] || this.owner.isOnItsOwn) return;
    void this.hold(complete(event));
  }

  private async hold(event: Event): Promise<void> {
    const item = { id: PersistentQueueCore.generateId(), createdAt: new Date().toISOString(), event };
    await this.queue.add(item);
    this.log.debug('event queued', { size: this.queue.size });
    // What is sent now leaves the disk in the same write that brings the new event there.
    if (this.isAlmostTime) await this.forceFlush();
    else await this.sendSoon();
  }

  protected async sendBatch(): Promise<void> {
    const { jitterMs, texts } = this.traits;
    if (!this.owner.token) {
      if (texts.noToken) this.log.warn(texts.noToken);
      return this.pauseLonger(jitterMs);
    }
    const batch = this.queue.takeFront(this.batchLimit);
    const failure = await this.send(batch);
    if (!failure) {
      this.noteSuccess();
      if (this.queue.size > 0) this.pause(0);
      return;
    }
    this.log.warn(texts.failed, { error: failure.text, attempt: this.failures + 1 });
    if (failure.isRefusal) await this.narrow(batch);
    this.pauseLonger(jitterMs);
  }

  /** Removes by id what was confirmed: the queue may have changed meanwhile. */
  private async send(batch: readonly Queued<Event>[]): Promise<{ text: string; isRefusal: boolean } | null> {
    this.log.debug('flushing', { count: batch.length });
    try {
      const body = { events: batch.map(({ event }) => event) };
      const reply = await this.http.postJson(this.traits.path, body);
      const { success, queued, total } = asRecord(reply);
      if (success !== true) {
        const text = `Resposta inesperada do servidor: ${JSON.stringify(reply)}`;
        return { text, isRefusal: isRecord(reply) && success === false };
      }
      const confirmed = new Set(batch.map(({ id }) => id));
      await this.queue.removeWhere(({ id }) => confirmed.has(id));
      this.log.debug('flushed', { sent: batch.length, serverQueued: queued, totalField: total });
      return null;
    } catch (error) {
      return { text: errorText(error), isRefusal: isRefusedByServer(error) };
    }
  }

  /**
   * One event that the server won't have must not keep back the others for ever. But a refusal may be the server's own
   * fault, or that of one of its machines: an event goes only when others have passed each time before it was refused.
   */
  private async narrow(refused: readonly Queued<Event>[]): Promise<void> {
    this.batchLimit = Math.ceil(refused.length / 2);
    if (refused.length > 1) return;
    for (;;) {
      const [suspect, ...others] = this.queue.items;
      // Any of them: those beside it may be about the same media.
      const other = others[Math.floor(Math.random() * others.length)];
      if (!suspect || !other || (await this.send([other]))) return;
      if (!(await this.send([suspect]))?.isRefusal) return;
      const { id } = suspect;
      const times = 1 + (this.refused.id === id ? this.refused.times : 0);
      this.refused = { id, times };
      if (times < REFUSALS_TO_DROP) continue;
      this.log.error('Evento recusado pelo servidor — descartando', { event: suspect.event });
      await this.queue.removeWhere((item) => item.id === id);
      return;
    }
  }
}
