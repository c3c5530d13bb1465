/** A flag that outlives restarts: a screen that keeps crashing goes on playing with less, and restarts no more. */
import * as v from 'valibot';
import { create } from 'zustand';

import { guarded } from '../../../lib/guarded';
import { device, type KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { safeJsonParse } from '../../persistence/safeJsonParse';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';

const log = getLogger('safe-mode');

const STORAGE_KEY = ACCOUNT_KEYS.SAFE_MODE;
/** One bad quarter of an hour must not cost a screen its features for years. */
const LONGEST_MS = 86_400_000;

const recordSchema = v.object({
  active: v.boolean(),
  reason: v.optional(v.nullable(v.string()), null),
  /** Milliseconds since the epoch. */
  since: v.optional(v.number(), 0),
});

export type SafeModeRecord = v.InferOutput<typeof recordSchema>;

const OFF: SafeModeRecord = { active: false, reason: null, since: 0 };

export const useSafeModeStore = create<SafeModeRecord>()(() => OFF);

/** @public For a view that shows it. */
export const selectSafeModeActive = ({ active }: SafeModeRecord): boolean => active;

export const isSafeModeActive = (): boolean => useSafeModeStore.getState().active;

export async function enterSafeMode(reason: string, storage: KeyValueStore = device.storage): Promise<void> {
  if (isSafeModeActive()) return;
  const record = { active: true, reason, since: Date.now() };
  useSafeModeStore.setState(record);
  log.warn('SAFE MODE ATIVADO — degradando features não-essenciais', { reason });
  await guarded(log.debug, 'Safe mode não gravado', () => storage.set(STORAGE_KEY, JSON.stringify(record)));
}

export async function exitSafeMode(storage: KeyValueStore = device.storage): Promise<void> {
  if (!isSafeModeActive()) return;
  useSafeModeStore.setState(OFF);
  log.info('SAFE MODE desativado — app estável');
  await guarded(log.debug, 'Safe mode não removido', () => storage.remove(STORAGE_KEY));
}

/** Takes up what the last run has left, unless that is long ago. */
export async function initSafeMode(storage: KeyValueStore = device.storage): Promise<SafeModeRecord> {
  await guarded(log.debug, 'Safe mode ilegível', async () => {
    const text = await storage.get(STORAGE_KEY);
    if (text === null) return;
    const stored = safeJsonParse(text, OFF, recordSchema);
    const sinceMsAgo = Date.now() - stored.since;
    if (!stored.active || sinceMsAgo < 0 || sinceMsAgo > LONGEST_MS) {
      await storage.remove(STORAGE_KEY);
      return;
    }
    useSafeModeStore.setState(stored);
    log.warn('SAFE MODE restaurado do boot anterior (crash-loop)', { reason: stored.reason, sinceMsAgo });
  });
  return useSafeModeStore.getState();
}
