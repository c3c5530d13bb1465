/*
 * Filters incoming commands by the screen id they carry, so that a handler can drop those that
 * name another screen.
 */
import { asRecord } from '../../../../lib/records';
import { getLogger } from '../../../../services/logging/getLogger';
import { extractMessageTvId } from '../../../../services/websocket/incomingFrame';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import type { TVStoreApi } from '../../state';
import { tvIdsMatch } from '../../tvIds';

const log = getLogger('tv-store');

/** Whether a command is meant for this screen: it names it, or none. */
export function alvoEhEstaTV(
  store: TVStoreApi,
  { data }: IncomingMessage,
  rejection = 'comando para outra TV - ignorando',
): boolean {
  const named = extractMessageTvId(asRecord(data));
  // An empty id counts as none, so the command is accepted. The store's id is read on each call,
  // since pairing may change it.
  if (!named || tvIdsMatch(named, store.getState().tvId)) return true;
  log.debug(rejection, { receivedTvId: named, expectedTvId: store.getState().tvId });
  return false;
}
