/*
 * Builds the store's whole set of actions: eight creators get the same store handle, and what they
 * return is merged into one object. Since they share that store, an action of one slice can reach
 * those of another through it.
 */
import { createMediaSyncActions } from './playlist/mediaSyncActions';
import { createMessageHandlers } from './messages/messageHandlers';
import { createPriceTableActions } from './priceTableActions';
import { createConnectionActions } from './connection/connectionActions';
import { createLockActions } from './lockActions';
import { createPairingActions } from './pairing/pairingActions';
import { createMediaActions } from './playlist/mediaActions';
import { createInitializationActions } from './start/initializationActions';
import type { TVStoreActions, TVStoreApi } from './state';

/** The store's actions, a slice for each theme. No two slices share a name. */
export function createActions(store: TVStoreApi): TVStoreActions {
  // A later spread replaces an earlier action of the same name without any error, so a name used
  // twice would lose its first action.
  return {
    ...createInitializationActions(store),
    ...createConnectionActions(store),
    ...createPairingActions(store),
    ...createMediaActions(store),
    ...createMediaSyncActions(store),
    ...createLockActions(store),
    ...createPriceTableActions(store),
    ...createMessageHandlers(store),
  };
}
