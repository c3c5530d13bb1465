/*
 * Puts the store's actions together from slices that work on the same set and get, so one slice
 * can reach another's actions through the store. They are joined by spreading, so a name used
 * twice would silently take the later slice's version.
 */
import type { GetTVStore, SetTVStore, TVStoreActions } from '../state';
import { createConnectionActions } from './connectionActions';
import { createInitializationActions } from './initializationActions';
import { createLockActions } from './lockActions';
import { createMediaActions } from './mediaActions';
import { createMediaSyncActions } from './mediaSyncActions';
import type { MessageDispatcher } from './messages/messageHandlers';
import { createPairingActions } from './pairingActions';
import { createStartPairingMetadataTicker } from './pairing/pairingMetadataTicker';
import { createPriceTableActions } from './priceTableActions';

export { resetRegenState } from './pairing/pairingMetadataTicker';

/** The store's actions, a slice for each theme. No two slices share a name. */
export function createActions(
  set: SetTVStore,
  get: GetTVStore,
  dispatcher: MessageDispatcher,
): Omit<TVStoreActions, 'refreshCurrentMedia'> {
  // Made once and handed to both initialization and pairing, so that the two start the metadata
  // ticker through the same function.
  const startPairingMetadataTicker = createStartPairingMetadataTicker(set, get);
  return {
    ...createInitializationActions(set, get, dispatcher, startPairingMetadataTicker),
    ...createConnectionActions(set, get),
    ...createPairingActions(set, get, startPairingMetadataTicker),
    ...createMediaActions(set, get),
    ...createMediaSyncActions(set, get),
    ...createLockActions(set, get),
    ...createPriceTableActions(set, get),
  };
}
