import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { StoredFact, textUnder } from '../persistence/StoredFact';
import { type RadioSnapshot, snapshotSchema } from './programme';

const log = getLogger('radio-store');

export const NO_PROGRAMME: RadioSnapshot = { version: null, config: null, audios: [], index: {} };

/** A programme with its files, under a key of its own. */
export type StoredSnapshot = StoredFact<RadioSnapshot>;

export const storedSnapshot = (key: string, storage: KeyValueStore = device.storage): StoredSnapshot =>
  new StoredFact<RadioSnapshot>(textUnder(key, storage), {
    parse: (text) => safeJsonParse(text, null, snapshotSchema),
    onUnread: (context) => log.warn('falha ao carregar radio state', { key, ...context }),
    onUnwritten: (context) => log.warn('falha ao persistir radio state', { key, ...context }),
  });
