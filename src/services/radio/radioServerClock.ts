/** The radio's time, which is the playlist's: schedules of both are made on the server. */
import { getLogger } from '../logging/getLogger';
import { serverClock } from '../serverClock';

/** @public For whoever has asked the server himself. */
export { computeOffset } from '../serverClock';

const log = getLogger('radio-server-clock');

export const correctedNow = serverClock.now;

/** In milliseconds: the server's time minus the device's. */
export const getClockOffset = (): number => Math.round(correctedNow() - Date.now());

/** Never rejects. */
export const loadClockOffset = (): Promise<void> => serverClock.loaded;

/** Asks the server, unless it has just been asked. Gives the offset in force afterwards; never rejects. */
export async function syncClockOffset(): Promise<number> {
  await serverClock.fetchServerTime();
  const offsetMs = getClockOffset();
  const { error } = serverClock.status;
  if (error) log.warn('sync de offset falhou; usando último conhecido', { offsetMs, error });
  else log.info('offset sincronizado', { offsetMs });
  return offsetMs;
}
