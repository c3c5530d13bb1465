import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { StoredFact, type StoredText, textUnder } from '../persistence/StoredFact';
import { screen } from '../screen';
import { type RadioSnapshot, snapshotSchema } from './programme';

const log = getLogger('radio-store');

export const NO_PROGRAMME: RadioSnapshot = { version: null, config: null, audios: [], index: {} };

/** A programme with its files, under a key of its own. */
export type StoredSnapshot = StoredFact<RadioSnapshot>;

export const storedSnapshot = (key: string, storage: KeyValueStore = device.storage): StoredSnapshot =>
  snapshotIn(key, textUnder(key, storage));

/** With a copy: the server tells its programme once, and a television that has lost its store would stay silent. */
export const copiedSnapshot = (key: string, copy: StoredText): StoredSnapshot =>
  snapshotIn(key, textUnder(key), snapshotIn(key, ownText(copy)));

/** A disk that refuses can keep the text beyond a removal, but the screen has another id then. */
const ownText = (place: StoredText): StoredText => ({
  async read() {
    const text = await place.read();
    const owner = `${screen.tvId} `;
    return text?.startsWith(owner) ? text.slice(owner.length) : null;
  },
  write: (text) => place.write(`${screen.tvId} ${text}`),
  remove: () => place.remove(),
});

const snapshotIn = (key: string, place: StoredText, copy?: StoredSnapshot): StoredSnapshot =>
  new StoredFact<RadioSnapshot>(place, {
    parse: (text) => safeJsonParse(text, null, snapshotSchema),
    onUnread: (context) => log.warn('falha ao carregar radio state', { key, ...context }),
    onUnwritten: (context) => log.warn('falha ao persistir radio state', { key, ...context }),
    ...(copy && { copy }),
  });
