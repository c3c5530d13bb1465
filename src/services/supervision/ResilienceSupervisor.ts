import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../logging/safeJsonParse';
import { safeReload } from '../safeReload';

const log = getLogger('resilience-supervisor');

const PAUSE_MS = 8_000;
const DAY_MS = 86_400_000;
const HARMLESS_KEY = '@quenvaris:harmless_failures';
const MOST_REMEMBERED = 50;
/** Times, sizes and ids in a message don't make it another failure. */
const VARYING = /[\da-f-]{8,}|\d+/gi;

export interface UnhealthySignal {
  kind: string;
  /** The same text for the same failure. */
  detail: string;
  fatal: boolean;
}

/** Hears of everything that the application can't mend by itself, and restarts the logic when that may help. */
export class ResilienceSupervisor {
  private readonly sinceAction = new Stopwatch();
  private isActing = false;

  constructor(
    private readonly storage: KeyValueStore = device.storage,
    private readonly reload: typeof safeReload = safeReload,
  ) {}

  /** Never rejects. */
  readonly reportUnhealthy = async (signal: UnhealthySignal): Promise<void> => {
    if (this.isActing || this.sinceAction.isWithin(PAUSE_MS)) return;
    this.isActing = true;
    try {
      if (!signal.fatal && (await this.wasTriedToday(signal.detail))) {
        log.warn('Falha não fatal repetida: apenas registrada', { ...signal });
        return;
      }
      log.warn('Sinal de mau funcionamento: reiniciando a lógica', { ...signal });
      this.sinceAction.start();
      await guarded(log.error, 'Recuperação falhou', () =>
        this.reload(`resilience_${signal.kind}`, 'resilienceSupervisor'),
      );
    } finally {
      this.isActing = false;
    }
  };

  /**
   * A failure that restarts don't mend, and that nobody notices, must not restart the player all day. So one that can't
   * be remembered counts as tried.
   */
  private async wasTriedToday(detail: string): Promise<boolean> {
    const failure = detail.replace(VARYING, '#');
    const text = await guarded(log.debug, 'Falha ao ler recuperações anteriores', () =>
      this.storage.get(HARMLESS_KEY),
    );
    const tried: Record<string, number> = text
      ? safeJsonParse(text, {}, v.record(v.string(), v.number()))
      : {};
    const now = Date.now();
    const last = tried[failure];
    if (last !== undefined && Math.abs(now - last) < DAY_MS) return true;
    const remembered = Object.entries({ ...tried, [failure]: now }).slice(-MOST_REMEMBERED);
    const isRemembered = await guarded(log.warn, 'Falha ao lembrar recuperação', async () => {
      await this.storage.set(HARMLESS_KEY, JSON.stringify(Object.fromEntries(remembered)));
      return true;
    });
    return !isRemembered;
  }
}

export const resilienceSupervisor = new ResilienceSupervisor();
