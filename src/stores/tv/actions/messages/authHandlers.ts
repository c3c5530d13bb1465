import type { TVStoreApi } from '../../state';
import { createAuthenticateResponseHandler } from './authenticateResponseHandler';
import { createAuthFlowHandlers } from './authFlowHandlers';
import { createSessionHandlers } from './sessionHandlers';
import { createTokenHandlers } from './tokenManagement';

/** Everything that the server says of pairing and authentication. */
export function createAuthHandlers(store: TVStoreApi) {
  return {
    ...createTokenHandlers(store),
    ...createAuthFlowHandlers(store),
    ...createSessionHandlers(store),
    ...createAuthenticateResponseHandler(store),
  };
}
