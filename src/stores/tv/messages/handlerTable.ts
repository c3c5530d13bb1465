import { isRecord, type JsonObject } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import { extractMessageTvId } from '../../../services/websocket/frames/incomingFrame';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import type { TVStoreApi } from '../state';
import { tvIdsMatch } from '../tvIds';

const log = getLogger('tv-store');

export type Handler = (message: IncomingMessage) => unknown;

/** What the screen does about the server's messages, by their type. */
export type HandlerTable = Readonly<Record<string, Handler>>;

/** Wraps handlers of messages that may be meant for another screen: those that name one are dropped. */
export function addressedTo(store: TVStoreApi) {
  return (rejection: string, handle: Handler, { mustBeNamed = false } = {}): Handler =>
    (message) => {
      const named = extractMessageTvId(payloadOf(message));
      const { tvId } = store.getState();
      if (named ? tvIdsMatch(named, tvId) : !mustBeNamed) return handle(message);
      log.debug(rejection, { receivedTvId: named, expectedTvId: tvId });
      return undefined;
    };
}

/** Some of the server's services put the payload beside the type instead of into `data`. */
export function payloadOf(message: IncomingMessage): JsonObject {
  return isRecord(message.data) ? message.data : message;
}
