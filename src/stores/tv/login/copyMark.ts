import { getLogger } from '../../../services/logging/getLogger';
import { StoredFact, textUnder } from '../../../services/persistence/StoredFact';
import { DEVICE_KEYS } from '../../../services/persistence/storedKeys';

const log = getLogger('tv-store');

/**
 * The disk was copied from another television, and the server has sent this one away. Until somebody pairs it, it must
 * not ask who it is: the server would take it for the other one, and end that one's login.
 */
export const copyMark = new StoredFact<true>(textUnder(DEVICE_KEYS.IS_COPY), {
  parse: () => true,
  onUnread: (context) => log.warn('Marca de TV copiada ilegível', context),
  onUnwritten: (context) => log.warn('Marca de TV copiada não gravada', context),
});
