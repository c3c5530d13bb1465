import { guarded } from '../../../lib/guarded';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { inferTypeFromUrl } from '../../media/urls';
import { DEVICE_KEYS } from '../../persistence/storedKeys';
import { isStoredMedia } from '../StoredMediaList';

const log = getLogger('media-cache');

const MARKER_KEY = DEVICE_KEYS.TYPE_MIGRATION;
/** Earlier versions of the player stored each media under a key of its own. */
const LEGACY_PREFIX = '@media_cache_';

/** Corrects, once in the life of a screen, the types that earlier versions have stored. Never rejects. */
export async function migrateInvalidTypes(storage: KeyValueStore): Promise<void> {
  await guarded(log.error, 'Migration execution failed', async () => {
    if ((await storage.get(MARKER_KEY)) === 'done') {
      log.info('Type correction migration already completed');
      return;
    }
    log.info('Starting cache migration for invalid types');
    const keys = (await storage.keys()).filter((key) => key.startsWith(LEGACY_PREFIX) && key !== MARKER_KEY);
    if (keys.length === 0) log.info('No media keys to migrate - marking as done');
    const stored = keys.length > 0 ? await storage.getMany(keys) : new Map<string, string>();
    const corrected = new Map([...stored].flatMap(([key, text]) => correct(key, text)));
    // The next start tries again.
    if (corrected.size > 0 && !(await save(corrected, storage))) return;
    await storage.set(MARKER_KEY, 'done');
    log.info('Migration completed successfully', {
      totalKeys: keys.length,
      correctedCount: corrected.size,
    });
  });
}

async function save(corrected: ReadonlyMap<string, string>, storage: KeyValueStore): Promise<boolean> {
  const isSaved = await guarded(log.error, 'Failed to batch save corrections', async () => {
    await storage.setMany(corrected);
    log.info('Batch saved corrections', { count: corrected.size });
    return true;
  });
  return isSaved === true;
}

/** The entry as it has to be, or nothing when it is right or can't be read. */
function correct(key: string, text: string): [key: string, text: string][] {
  const media = parse(text);
  if (media === undefined) {
    log.warn('Invalid JSON in cache - skipping', { key });
    return [];
  }
  if (!isStoredMedia(media)) {
    log.warn('Invalid cache entry schema - skipping', { key });
    return [];
  }
  const type = inferTypeFromUrl(media.url, media.mimetype, media.type);
  if (media.type === type) return [];
  log.warn('Found invalid type in cache', { id: media.id.slice(0, 8), from: media.type, to: type });
  return [[key, JSON.stringify({ ...media, type })]];
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
