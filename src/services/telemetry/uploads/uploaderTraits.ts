/** In what the three uploaders differ. */
import type * as v from 'valibot';

import {
  HealthEventSchema,
  MediaMetricEventSchema,
  SystemEventSchema,
  type HealthEvent,
  type MediaMetricEvent,
  type SystemEvent,
} from './events';

export interface BatchUploaderOptions {
  /** So many events are sent at once, and no more of them together. */
  maxItems: number;
  /** The longest that fewer events wait. */
  maxMillis: number;
  /** After so many in a row without success, the server's refusal is taken for its last word. */
  maxRetries: number;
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
  /** Whether the oldest events go when the server keeps refusing them; else they wait for a better day. */
  dropsRefused: boolean;
  texts: { recovered: string; failed: string; noToken?: string };
}

const DAY_MS = 86_400_000;
/** The server refuses a longer one, and with it the batch. */
const MAX_DETAIL_LENGTH = 500;

const SMALL_EVENTS = {
  maxItems: 20,
  maxMillis: 10_000,
  maxRetries: 5,
  maxBuffer: 500,
  ttlMs: DAY_MS,
  jitterMs: 0,
  dropsRefused: false,
  requiredField: 'eventType',
} as const;

export const SYSTEM_EVENTS: UploaderTraits<SystemEvent> = {
  ...SMALL_EVENTS,
  loggerName: 'system-event-batch',
  storageKey: '@quenvaris:system_event_queue',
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
  storageKey: '@quenvaris:health_event_queue',
  path: '/api/metrics/health-events/batch',
  eventSchema: HealthEventSchema,
  complete: (event) => dated(inWholeSeconds(event)),
  texts: {
    recovered: 'Eventos de saúde persistidos recuperados',
    failed: 'Falha ao enviar lote de eventos de saúde — mantendo na fila',
  },
};

export const PLAY_METRICS: UploaderTraits<MediaMetricEvent> = {
  loggerName: 'batch',
  storageKey: '@quenvaris:metrics_batch_queue',
  path: '/api/metrics/play/batch',
  eventSchema: MediaMetricEventSchema,
  requiredField: 'mediaId',
  complete: (event) => event,
  maxItems: 100,
  maxMillis: 30_000,
  maxRetries: 5,
  // A week of twelve hours a day at 20 s each: a shop without a network for some days is paid for them all the same.
  maxBuffer: 15_000,
  maxTotalBytes: 10_000_000,
  ttlMs: 0,
  jitterMs: 250,
  dropsRefused: true,
  texts: {
    recovered: 'Métricas persistidas recuperadas',
    failed: 'Falha ao enviar lote — aplicando backoff',
    noToken: 'Token ausente ao enviar lote — reagendando',
  },
};

function dated<Event extends { clientTimestamp?: string }>(event: Event): Event {
  return { ...event, clientTimestamp: event.clientTimestamp ?? new Date().toISOString() };
}

function inWholeSeconds(event: HealthEvent): HealthEvent {
  const whole = { ...event };
  for (const name of ['expectedSec', 'actualSec', 'durationSec'] as const) {
    const seconds = event[name];
    if (seconds !== undefined) whole[name] = Math.round(seconds);
  }
  if (event.detail !== undefined) whole.detail = event.detail.slice(0, MAX_DETAIL_LENGTH);
  return whole;
}
