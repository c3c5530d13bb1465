/** The text under which a queue, or a piece of one, is stored. */
import * as v from 'valibot';

import { asRecord, isRecord } from '../../lib/records';
import { schemaIssues } from '../../lib/schemaIssues';
import type { TaggedLogger } from '../logging/getLogger';

export interface QueueItem {
  /** ISO 8601; the age limit reads it. */
  createdAt: string;
}

export interface PersistedQueueState<T> {
  items: T[];
  lastUpdated: string;
  meta: Record<string, unknown>;
}

interface ParsedQueue<T> extends Pick<PersistedQueueState<T>, 'items' | 'meta'> {
  /** Not everything in the text could be read. */
  hasLosses: boolean;
}

const FIRST_PLAYER = Date.UTC(2025, 0);

const NOTHING = { items: [], meta: {}, hasLosses: true };

/** An item that can't be read costs that item. */
export function parseStoredQueue<T>(
  text: string,
  itemSchema: v.GenericSchema<T>,
  log: TaggedLogger,
): ParsedQueue<T> {
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    log.warn('JSON inválido no storage - resetando fila');
    return NOTHING;
  }
  if (!isRecord(stored) || !Array.isArray(stored['items'])) {
    log.warn('Estrutura inválida no storage - resetando fila');
    return NOTHING;
  }
  const results = stored['items'].map((item) => v.safeParse(itemSchema, item, { abortEarly: true }));
  const items = results.flatMap((result) => (result.success ? [result.output] : []));
  const lost = results.length - items.length;
  if (lost > 0) {
    const issues = results.flatMap((result) => result.issues ?? []).slice(0, 5);
    log.warn('Itens ilegíveis descartados da fila', { lost, issues: schemaIssues(issues) });
  }
  return { items, meta: { ...asRecord(stored['meta']) }, hasLosses: lost > 0 };
}

export function formatStoredQueue<T>(items: readonly T[], meta?: PersistedQueueState<T>['meta']): string {
  return JSON.stringify({ items, lastUpdated: new Date().toISOString(), meta });
}

/**
 * An item whose time can't be read counts as old; one from the future, after a clock was set back, as young. So does one
 * from before there were such players: it tells of an outage in which the television didn't know the date.
 */
export function isWithinAge({ createdAt }: QueueItem, ttlMs: number, now = Date.now()): boolean {
  const time = Date.parse(createdAt);
  return ttlMs <= 0 || now - time < ttlMs || time < FIRST_PLAYER;
}
