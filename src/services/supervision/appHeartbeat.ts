import { guarded } from '../../lib/guarded';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('app-heartbeat');

const STORAGE_KEY = '@quenvaris:app_heartbeat_ts';
const BEAT_MS = 20_000;

export interface BootStaleness {
  hadPrevious: boolean;
  stalenessMs: number;
}

/** How long the application has been gone, read before it beats again. */
export async function readBootStaleness(
  now: number,
  storage: KeyValueStore = device.storage,
): Promise<BootStaleness> {
  const last = Number(await storage.get(STORAGE_KEY));
  return last > 0
    ? { hadPrevious: true, stalenessMs: Math.max(now - last, 0) }
    : { hadPrevious: false, stalenessMs: 0 };
}

/** Leaves a trace of the running application, by which the next start knows how this one ended. Returns the stop. */
export function startAppHeartbeat(storage: KeyValueStore = device.storage): () => void {
  const beat = () =>
    guarded(log.debug, 'Falha ao gravar heartbeat', () => storage.set(STORAGE_KEY, String(Date.now())));
  void beat();
  const timer = setInterval(() => void beat(), BEAT_MS);
  return () => clearInterval(timer);
}
