/*
 * Delivers download events to the server, or holds them in a persistent queue until a flush can.
 * `enqueue` first tries a direct send and holds the event only when the screen can't report or the
 * send is refused. `flushPendingEvents` works through a snapshot of the queue with a pause after
 * each attempt, then merges the outcome into whatever the queue holds by then. Both load the queue
 * first, so callers needn't call `initialize` themselves.
 */
import * as v from 'valibot';

import { EVENT } from '../../constants/events';
import { sleep } from '../../lib/sleep';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { screen, type Screen } from '../screen';
import { PersistentQueueCore } from './PersistentQueueCore';

const log = getLogger('download-queue');

const EVENT_TTL_MS = 86_400_000;
const MAX_QUEUE_SIZE = 100;
const MAX_SEND_ATTEMPTS = 3;
/**
 * A full queue of 100 events takes at least 99 pauses, or 9.9 seconds, when each is tried.
 */
const PAUSE_BETWEEN_SENDS_MS = 100;
/** A status list names every media of the screen; cut to the usual size of an item, it would name wrong ones. */
const MAX_ITEM_BYTES = 262_144;
/**
 * One item of the largest size still leaves 137,856 bytes for the others.
 */
const MAX_TOTAL_BYTES = 400_000;

/**
 * `lastError` may be missing but not present as undefined, so a new item leaves it out.
 */
const itemSchema = v.object({
  id: v.string(),
  createdAt: v.string(),
  type: v.string(),
  data: v.record(v.string(), v.unknown()),
  /** Failed sends. */
  attempts: v.number(),
  lastError: v.exactOptional(v.string()),
});

export type DownloadEventItem = v.InferOutput<typeof itemSchema>;

type EventData = DownloadEventItem['data'];

/** Reports what the media cache downloads: at once where possible, else as soon as the server listens again. */
export class DownloadEventQueueService {
  private readonly queue: PersistentQueueCore<DownloadEventItem>;
  /**
   * Set from before the first send until the queue is rewritten, so that two flushes never send
   * the same items side by side.
   */
  private isFlushing = false;

  constructor(
    storage: KeyValueStore = device.storage,
    private readonly owner: Pick<Screen, 'canReport' | 'send'> = screen,
  ) {
    this.queue = new PersistentQueueCore<DownloadEventItem>(
      {
        storageKey: ACCOUNT_KEYS.DOWNLOAD_EVENT_QUEUE,
        itemSchema,
        maxSize: MAX_QUEUE_SIZE,
        ttlMs: EVENT_TTL_MS,
        maxItemBytes: MAX_ITEM_BYTES,
        maxTotalBytes: MAX_TOTAL_BYTES,
        loggerName: 'download-queue',
        keyOf: ({ type, data }) => this.coalesceKey(type, data),
      },
      storage,
    );
  }

  async initialize(): Promise<void> {
    await this.queue.initialize();
  }

  /** True also for an event whose like is held already. */
  async enqueue(type: string, data: EventData): Promise<boolean> {
    await this.initialize();
    const identifier = identify(type, data);
    // A direct send doesn't wait for the held events, so the server may hear a new event before
    // older ones.
    if (!this.owner.canReport) {
      log.debug(`Bufferizando ${type} (offline) para envio posterior`, { type, identifier });
    } else if (this.send(type, data)) {
      log.info(`Evento ${type} enviado diretamente`, { type, identifier });
      return true;
    } else {
      log.warn(`Falha ao enviar ${type} - enfileirando`, { type, identifier });
    }
    await this.hold(type, data, identifier);
    return true;
  }

  /** Returns the number of events sent. */
  async flushPendingEvents(): Promise<number> {
    await this.initialize();
    if (this.isFlushing) {
      log.debug('Flush já em andamento - ignorando');
      return 0;
    }
    if (this.queue.size === 0) return 0;
    if (!this.owner.canReport) {
      log.debug('WebSocket não conectado - flush adiado para reconnect');
      return 0;
    }

    // No await lies between the check of this flag and this line, so two calls can't both get
    // through.
    this.isFlushing = true;
    try {
      log.info('Iniciando flush de eventos pendentes', { queueSize: this.queue.size });
      const sent = await this.sendHeld();
      log.info('Flush de eventos concluído', { sent, remaining: this.queue.size });
      return sent;
    } finally {
      // Also after an error; otherwise each later flush would return 0.
      this.isFlushing = false;
    }
  }

  async clearQueue(): Promise<void> {
    await this.queue.clear();
    log.info('Fila limpa');
  }

  getPendingCount(): number {
    return this.queue.size;
  }

  getQueueSnapshot(): DownloadEventItem[] {
    return this.queue.items;
  }

  /** Of events with the same key only the first is held. */
  coalesceKey(type: string, data: EventData): string {
    // A failure of media `a` gets the key `media_download_failed:a`, so its completion is held
    // beside it. Status lists share one key whatever they name, and so do events of one type
    // without a usable id.
    return type === EVENT.MEDIA_STATUS_SYNC ? type : `${type}:${mediaIdOf(data)}`;
  }

  private async hold(type: string, data: EventData, identifier: string): Promise<void> {
    const item = {
      id: PersistentQueueCore.generateId(),
      createdAt: new Date().toISOString(),
      type,
      data,
      attempts: 0,
    };
    if (await this.queue.add(item, 'dedupe')) {
      log.info(`Evento ${type} enfileirado para envio posterior`, {
        type,
        identifier,
        queueSize: this.queue.size,
      });
    } else {
      log.debug(`Evento ${type} duplicado ignorado`, { type, identifier });
    }
  }

  private async sendHeld(): Promise<number> {
    // Events that arrive during the pauses aren't in this list and wait for the next flush.
    const held = this.queue.items;
    const gone = new Set<string>();
    const failed = new Map<string, DownloadEventItem>();
    let sent = 0;

    for (const [position, item] of held.entries()) {
      // Asked before each item, since the connection may end during a pause. The items not reached
      // keep their attempts.
      if (!this.owner.canReport) {
        log.warn('Conexão perdida durante flush - parando');
        break;
      }
      const { id, type, data, attempts } = item;
      // Tested before sending: an item refused for the third time stays held with 3 attempts, and
      // the next flush drops it here.
      if (attempts >= MAX_SEND_ATTEMPTS) {
        log.warn('Evento atingiu máximo de tentativas - descartando', { type, attempts });
        gone.add(id);
        continue;
      }
      if (this.send(type, data)) {
        sent += 1;
        gone.add(id);
      } else {
        failed.set(id, { ...item, attempts: attempts + 1, lastError: 'Send returned false' });
      }
      // None after the last item: four items that are all tried take three pauses, 300 ms.
      if (position < held.length - 1) await sleep(PAUSE_BETWEEN_SENDS_MS);
    }

    // The queue may have taken new events meanwhile, or have been cleared.
    const remaining = this.queue.items.filter(({ id }) => !gone.has(id));
    // Starts from what the queue holds now and only swaps in the raised attempts, so a failed item
    // that was cleared meanwhile doesn't come back.
    await this.queue.replaceItems(remaining.map((item) => failed.get(item.id) ?? item));
    return sent;
  }

  private send(type: string, data: EventData): boolean {
    // The time passed along is that of this send, not the `createdAt` of a held event.
    return this.owner.send(type, data, new Date().toISOString());
  }
}

/** Names the event in the log. */
function identify(type: string, data: EventData): string {
  // Shortened for the log only; the key for finding duplicates uses the whole id.
  if (type !== EVENT.MEDIA_STATUS_SYNC) return `media_id=${mediaIdOf(data).slice(0, 8)}`;
  const { medias } = data;
  return `medias_count=${Array.isArray(medias) ? medias.length : 0}`;
}

/**
 * The number 7 and the text '7' give the same id; a value of another type gives an empty one.
 */
function mediaIdOf({ media_id }: EventData): string {
  return typeof media_id === 'string' || typeof media_id === 'number' ? String(media_id) : '';
}

export const downloadEventQueueService = new DownloadEventQueueService();
