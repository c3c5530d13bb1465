import * as v from 'valibot';

import { errorText } from '../../../lib/errorText';
import { asRecord, isRecord } from '../../../lib/records';
import { Stopwatch } from '../../../lib/Stopwatch';
import { device, type KeyValueStore } from '../../../platform';
import { httpService, type HttpService } from '../../http/httpService';
import { getLogger, type TaggedLogger } from '../../logging/getLogger';
import { PersistentQueueCore } from '../../queue/PersistentQueueCore';
import { isWithinAge } from '../../queue/storedQueue';
import { screen, type Screen } from '../../screen';
import { BatchSender } from './BatchSender';
import { mayBeRefusal } from './isRefusedByServer';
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

/** What was refused while others passed isn't sent with each of them. */
const REFUSED_PAUSE_MS = 300_000;
/** By then a fault of the server that concerns some events only is mended, and they are paid for. */
const REFUSED_TTL_MS = 604_800_000;

/**
 * Carries small events to the server in batches. What the server hasn't confirmed stays queued, over restarts and days
 * without a network.
 */
export class BatchUploader<Event extends object> extends BatchSender<Queued<Event>> {
  /** The ids of events that were refused on their own. */
  private readonly refused = new Set<string>();
  /** How many these were of each media or type, of which none was taken since. */
  private readonly refusals = new Map<unknown, number>();
  private readonly sinceRefusal = new Stopwatch();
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
          // Written together with the newest event, and before a power cut could have it sent a second time.
          removalDelayMs: 0,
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
    const batch = this.nextBatch();
    if (batch.length === 0) return this.scheduleTimer();
    const failure = await this.send(batch);
    if (!failure) {
      this.noteSuccess();
      if (this.queue.size > 0) this.pause(0);
      return;
    }
    this.log.warn(texts.failed, { error: failure.text, attempt: this.failures + 1 });
    this.pauseLonger(jitterMs);
    if (failure.isRefusal) await this.narrow(batch);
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
      for (const item of batch) {
        if (this.isOfRefused(item)) this.sinceRefusal.reset();
        this.refusals.delete(this.kindOf(item));
      }
      // The fault was the server's, and probably also with the others.
      if (batch.some(({ id }) => this.refused.has(id))) {
        this.refused.clear();
        this.refusals.clear();
      }
      await this.queue.removeWhere(({ id }) => confirmed.has(id));
      this.log.debug('flushed', { sent: batch.length, serverQueued: queued, totalField: total });
      return null;
    } catch (error) {
      return { text: errorText(error), isRefusal: mayBeRefusal(error) };
    }
  }

  /** What was refused goes last, one by one and in any order: so nothing waits for what the server won't have. */
  private nextBatch(): Queued<Event>[] {
    const { items } = this.queue;
    const others = items.filter((item) => !this.refused.has(item.id) && !this.isOfRefused(item));
    if (others.length > 0) return others.slice(0, this.batchLimit);
    if (this.failures < 2 && this.sinceRefusal.isWithin(REFUSED_PAUSE_MS)) return [];
    // One that wasn't refused itself tells most of those like it. But it may be of a media that is never taken.
    const untried = items.filter(({ id }) => !this.refused.has(id));
    if (untried.length > 0 && Math.random() < 0.5) return anyOf(untried);
    const [kind] = anyOf([...new Set(items.map((item) => this.kindOf(item)))]);
    return anyOf(items.filter((item) => this.kindOf(item) === kind));
  }

  /**
   * Finds the event that the server won't have. But a refusal may be the server's own fault, or that of one of its
   * machines: an event goes only when it has waited for long, and others have passed right before it.
   */
  private async narrow(batch: readonly Queued<Event>[]): Promise<void> {
    this.batchLimit = Math.ceil(batch.length / 2);
    const [suspect] = batch;
    if (!suspect || batch.length > 1) return;
    const kind = this.kindOf(suspect);
    const refusals = this.refusals.get(kind) ?? 0;
    const isKnown = this.refused.has(suspect.id);
    // One that is refused again tells nothing new of those like it.
    if (!isKnown) this.refusals.set(kind, refusals + 1);
    this.refused.add(suspect.id);
    // The first time, it may have been a moment's fault.
    if ((!isKnown && refusals === 0) || this.failures > 1) return;
    this.sinceRefusal.start();
    if (!isKnown || isWithinAge(suspect, REFUSED_TTL_MS)) return;
    this.log.error('Evento recusado pelo servidor — descartando', { event: suspect.event });
    await this.queue.removeWhere(({ id }) => id === suspect.id);
  }

  /** One refusal may have been a moment's fault, or that of the one event. */
  private isOfRefused(item: Queued<Event>): boolean {
    return (this.refusals.get(this.kindOf(item)) ?? 0) > 1;
  }

  private kindOf({ event }: Queued<Event>): unknown {
    return event[this.traits.requiredField];
  }
}

function anyOf<T>(list: readonly T[]): T[] {
  const position = Math.floor(Math.random() * list.length);
  return list.slice(position, position + 1);
}
