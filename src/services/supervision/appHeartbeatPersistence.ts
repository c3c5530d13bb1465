/** The trace of a running application, by which the next start knows how long it was dead. */
import { guarded } from '../../lib/guarded';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { serverClock, type ServerClock } from '../serverClock';
import { isForeground } from './appLifecycle';
import { nativeBeat } from './nativeWatchdogBridge';

const log = getLogger('app-heartbeat');

const HEARTBEAT_KEY = ACCOUNT_KEYS.APP_HEARTBEAT;
const SHORTEST_PAUSE_MS = 20_000;

export interface BootStaleness {
  hadPrevious: boolean;
  stalenessMs: number;
}

const sinceWrite = new Stopwatch();

/**
 * To be called as often as one likes: flash wears out, and isn't written each time. The next start may have another
 * date, so it is the server's time that is kept.
 */
export function persistHeartbeat(
  storage: KeyValueStore = device.storage,
  clock: Pick<ServerClock, 'now'> = serverClock,
): void {
  if (sinceWrite.isWithin(SHORTEST_PAUSE_MS)) return;
  sinceWrite.start();
  void guarded(log.debug, 'Falha ao gravar heartbeat', () => storage.set(HEARTBEAT_KEY, String(clock.now())));
  nativeBeat(Date.now(), isForeground());
}

export async function readLastHeartbeat(storage: KeyValueStore = device.storage): Promise<number | null> {
  const text = await guarded(log.debug, 'Heartbeat anterior ilegível', () => storage.get(HEARTBEAT_KEY));
  const time = Number(text ?? 0);
  return Number.isFinite(time) && time > 0 ? time : null;
}

/** To be read before this run beats. */
export async function readBootStaleness(
  storage: KeyValueStore = device.storage,
  clock: Pick<ServerClock, 'now' | 'loaded'> = serverClock,
): Promise<BootStaleness> {
  // At once: on a busy disk, this run's first beat would come before a read that waits for the clock.
  const [last] = await Promise.all([readLastHeartbeat(storage), clock.loaded]);
  return last === null
    ? { hadPrevious: false, stalenessMs: 0 }
    : { hadPrevious: true, stalenessMs: Math.max(clock.now() - last, 0) };
}
