import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

const log = getLogger('safe-reload');

export const RELOAD_HISTORY_KEY = ACCOUNT_KEYS.RELOAD_HISTORY;
const RELOAD_TELEMETRY_KEY = ACCOUNT_KEYS.LAST_RELOAD_EVENT;
const STABILITY_GRACE_MS = 120_000;
/** Each restart waits for it. */
const READ_LIMIT_MS = 5_000;
export const RELOAD_WINDOW_MS = 600_000;
export const MAX_RELOADS = 3;

/** Tells the next start that this run ended because somebody asked for it. */
export interface ReloadEvent {
  reason: string;
  source?: string | undefined;
  /** Milliseconds since the epoch. */
  ts: number;
}

const eventSchema = v.object({ reason: v.string(), source: v.optional(v.string()), ts: v.number() });

interface ReloadVerdict {
  allow: boolean;
  reason: 'ok' | 'circuit_open';
  recentCount: number;
}

/**
 * Whether one more reload is safe. Since a run that holds clears the history, it only ever counts the reloads of runs
 * that ended soon after their start: a loop.
 */
export function evaluateReloadHistory(
  history: readonly number[],
  now: number,
  { windowMs = RELOAD_WINDOW_MS, maxReloads = MAX_RELOADS } = {},
): ReloadVerdict {
  const recentCount = history.filter((at) => now - at < windowMs).length;
  const allow = recentCount < maxReloads;
  return { allow, reason: allow ? 'ok' : 'circuit_open', recentCount };
}

/** What the device remembers of its reloads from one run to the next. No failure here keeps a screen from reloading. */
export class ReloadHistory {
  private stability: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly storage: KeyValueStore = device.storage) {}

  readonly read = async (): Promise<number[]> => {
    const text = await guarded(log.debug, 'Histórico de reload ilegível', () =>
      inTime(this.storage.get(RELOAD_HISTORY_KEY), READ_LIMIT_MS, null),
    );
    const stored = text ? safeJsonParse(text, []) : [];
    return Array.isArray(stored) ? stored.filter((at) => typeof at === 'number') : [];
  };

  async append(at: number): Promise<void> {
    const recent = (await this.read()).filter((earlier) => at - earlier < RELOAD_WINDOW_MS);
    await guarded(log.debug, 'Falha ao gravar histórico de reload', () =>
      this.storage.set(RELOAD_HISTORY_KEY, JSON.stringify([...recent, at])),
    );
  }

  readonly clearOnStability = (): void => {
    this.stability ??= setTimeout(() => {
      this.stability = undefined;
      void this.clear().then(() =>
        log.info('safeReload: app estável após grace period — histórico de reload limpo', {
          graceMs: STABILITY_GRACE_MS,
        }),
      );
    }, STABILITY_GRACE_MS);
  };

  async saveEvent(event: ReloadEvent): Promise<void> {
    await guarded(log.warn, 'Falha ao persistir telemetria de reload (não crítico)', () =>
      this.storage.set(RELOAD_TELEMETRY_KEY, JSON.stringify(event)),
    );
  }

  readonly readEvent = async (): Promise<ReloadEvent | null> => {
    const text = await guarded(log.debug, 'Telemetria de reload ilegível', () =>
      this.storage.get(RELOAD_TELEMETRY_KEY),
    );
    return text ? safeJsonParse(text, null, eventSchema) : null;
  };

  readonly clearEvent = async (): Promise<void> => {
    await guarded(log.debug, 'Falha ao limpar telemetria de reload', () =>
      this.storage.remove(RELOAD_TELEMETRY_KEY),
    );
  };

  readonly clear = async (): Promise<void> => {
    await guarded(log.debug, 'Falha ao limpar histórico de reload', () =>
      this.storage.remove(RELOAD_HISTORY_KEY),
    );
  };
}
