/** In what the three uploaders differ. */
import type * as v from 'valibot';

import { HealthEventInputSchema, MediaMetricEventSchema } from '../../../contracts/playerSchemas';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';
import { getCurrentTime } from '../../serverClock';
import { SystemEventSchema, type HealthEvent, type MediaMetricEvent, type SystemEvent } from './events';

export interface BatchUploaderOptions {
  /** So many events are sent at once, and no more of them together. */
  maxItems: number;
  /** The longest that fewer events wait. */
  maxMillis: number;
  maxBuffer: number;
  /** 0: events are kept whatever their age. */
  ttlMs: number;
}

export interface UploaderTraits<Event extends object> extends BatchUploaderOptions {
  loggerName: string;
  storageKey: string;
  path: string;
  eventSchema: v.GenericSchema<Event>;
  /** An event without it is of no use to the server. */
  requiredField: keyof Event;
  /** The event as it goes out. */
  complete: (event: Event) => Event;
  maxTotalBytes?: number;
  jitterMs: number;
  texts: { recovered: string; failed: string; noToken?: string };
}

const DAY_MS = 86_400_000;
/** The server refuses a longer one, and with it the batch. */
const MAX_DETAIL_LENGTH = 500;

const SMALL_EVENTS = {
  maxItems: 20,
  maxMillis: 10_000,
  maxBuffer: 500,
  ttlMs: DAY_MS,
  jitterMs: 0,
  requiredField: 'eventType',
} as const;

export const SYSTEM_EVENTS: UploaderTraits<SystemEvent> = {
  ...SMALL_EVENTS,
  loggerName: 'system-event-batch',
  storageKey: ACCOUNT_KEYS.SYSTEM_EVENT_QUEUE,
  path: '/api/metrics/system-events/batch',
  eventSchema: SystemEventSchema,
  complete: dated,
  texts: {
    recovered: 'Eventos de sistema persistidos recuperados',
    failed: 'Falha ao enviar lote de eventos de sistema — mantendo na fila',
  },
};

export const HEALTH_EVENTS: UploaderTraits<HealthEvent> = {
  ...SMALL_EVENTS,
  loggerName: 'health-batch',
  storageKey: ACCOUNT_KEYS.HEALTH_EVENT_QUEUE,
  path: '/api/metrics/health-events/batch',
  eventSchema: HealthEventInputSchema,
  complete: (event) => dated(inWholeSeconds(event)),
  texts: {
    recovered: 'Eventos de saúde persistidos recuperados',
    failed: 'Falha ao enviar lote de eventos de saúde — mantendo na fila',
  },
};

export const PLAY_METRICS: UploaderTraits<MediaMetricEvent> = {
  loggerName: 'batch',
  storageKey: ACCOUNT_KEYS.METRICS_BATCH_QUEUE,
  path: '/api/metrics/play/batch',
  eventSchema: MediaMetricEventSchema,
  requiredField: 'mediaId',
  complete: (event) => event,
  maxItems: 100,
  maxMillis: 30_000,
  maxBuffer: 15_000,
  // Four days of twelve hours at 20 s each: a shop without a network for some days is paid for them all the same.
  maxTotalBytes: 3_500_000,
  ttlMs: 0,
  jitterMs: 250,
  texts: {
    recovered: 'Métricas persistidas recuperadas',
    failed: 'Falha ao enviar lote — aplicando backoff',
    noToken: 'Token ausente ao enviar lote — reagendando',
  },
};

function dated<Event extends { clientTimestamp?: string | null }>(event: Event): Event {
  return { ...event, clientTimestamp: event.clientTimestamp ?? new Date(getCurrentTime()).toISOString() };
}

function inWholeSeconds(event: HealthEvent): HealthEvent {
  const whole = { ...event };
  for (const name of ['expectedSec', 'actualSec', 'durationSec'] as const) {
    const seconds = event[name];
    if (seconds != null) whole[name] = Math.round(seconds);
  }
  if (event.detail != null) whole.detail = event.detail.slice(0, MAX_DETAIL_LENGTH);
  return whole;
}
