/** The text under which a queue is stored. */
import * as v from 'valibot';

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

/** Null, after a warning, for a text that is no stored queue of such items. */
export function parseStoredQueue<T>(
  text: string,
  itemSchema: v.GenericSchema<T>,
  log: TaggedLogger,
): PersistedQueueState<T> | null {
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    log.warn('JSON inválido no storage - resetando fila');
    return null;
  }
  const state = v.safeParse(
    v.object({
      items: v.array(itemSchema),
      lastUpdated: v.string(),
      meta: v.optional(v.record(v.string(), v.unknown()), () => ({})),
    }),
    stored,
    { abortEarly: true },
  );
  if (state.success) return state.output;
  log.warn('Estrutura inválida no storage - resetando fila', { issues: schemaIssues(state.issues) });
  return null;
}

/** `itemTexts` are the JSON texts of the items. */
export function formatStoredQueue(
  itemTexts: readonly string[],
  meta: Readonly<Record<string, unknown>>,
): string {
  const lastUpdated = new Date().toISOString();
  return `{"items":[${itemTexts.join(',')}],"lastUpdated":"${lastUpdated}","meta":${JSON.stringify(meta)}}`;
}

/** An item whose time can't be read counts as old; one from the future, after a clock was set back, as young. */
export function isWithinAge({ createdAt }: QueueItem, ttlMs: number, now = Date.now()): boolean {
  return ttlMs <= 0 || now - Date.parse(createdAt) < ttlMs;
}
