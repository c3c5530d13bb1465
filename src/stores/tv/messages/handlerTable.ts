import { isRecord, type JsonObject } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import { addresseeOf } from '../../../services/websocket/frames/incomingFrame';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';

const log = getLogger('tv-store');

export type Handler = (message: IncomingMessage) => unknown;

/** What the screen does about the server's messages, by their type. */
export type HandlerTable = Readonly<Record<string, Handler>>;

/**
 * For messages that the server also sends to everybody, who has nothing to do with them: only one that names a screen is
 * meant for it. What names another never comes so far.
 */
export function ifNamed(handle: Handler): Handler {
  return (message) => {
    if (addresseeOf(message) !== undefined) return handle(message);
    log.debug('Mensagem sem tvId - ignorando', { type: message.type });
    return undefined;
  };
}

/** Some of the server's services put the payload beside the type instead of into `data`. */
export function payloadOf(message: IncomingMessage): JsonObject {
  return isRecord(message.data) ? message.data : message;
}
