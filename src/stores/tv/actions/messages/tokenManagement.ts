/** Tokens over the socket, and the work that a screen does once it holds one. */
export {
  canSendAuthenticatedMessages,
  flushAuthedQueues,
  sendMediaStatusSync,
  sendRadioStateSync,
  syncAuthToken,
} from '../pairing/authenticatedWork';
export { createTokenHandlers } from './tokenHandlers';
export { isValidTvId, normalizeTvId, tvIdsMatch } from '../../tvIds';
