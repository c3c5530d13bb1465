/*
 * Picks the files whose last change is over a week ago and lets the unneeded ones among them be
 * deleted, then drops HTTP cache records by the same limit.
 */
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../logging/getLogger';
import type { CacheRooms } from '../rooms';

const log = getLogger('media-cache');

/**
 * Seven days in milliseconds: 7 × 86,400,000.
 */
const MAX_CACHE_AGE = 604_800_000;

type Rooms = Pick<CacheRooms, 'device' | 'directory' | 'unneeded' | 'httpCacheStore'>;

/** Deletes what has lain there for a week without being needed now. Never rejects. */
export async function clearOldCache(rooms: Rooms): Promise<void> {
  log.info('Iniciando limpeza de cache antigo');
  await guarded(log.error, 'Erro na limpeza de cache', async () => {
    const oldest = Date.now() - MAX_CACHE_AGE;
    // Age alone deletes nothing: the set only narrows what counts as unneeded.
    const deletedCount = await rooms.unneeded.delete({ only: await namesOlderThan(oldest, rooms) });
    const etagsRemoved = rooms.httpCacheStore.deleteOlderThan(oldest);
    log.info('Limpeza de cache concluída', { deletedCount, etagsRemoved });
  });
}

async function namesOlderThan(date: number, { device, directory }: Rooms): Promise<Set<string>> {
  const names = await directory.names();
  const infos = await Promise.all(names.map((name) => device.files.info(directory.path + name)));
  const isOld = (index: number) => {
    const info = infos[index];
    // The file's time is in seconds, the limit in milliseconds. A file that vanished since the
    // listing isn't old.
    return info?.exists === true && info.modificationTime * 1_000 < date;
  };
  return new Set(names.filter((_, index) => isOld(index)));
}
