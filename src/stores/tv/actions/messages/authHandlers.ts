import type { GetTVStore, SetTVStore } from '../../state';
import { createAuthenticateResponseHandler } from './authenticateResponseHandler';
import { createAuthFlowHandlers } from './authFlowHandlers';
import { createSessionHandlers } from './sessionHandlers';
import { createTokenHandlers } from './tokenManagement';

/** Everything that the server says of pairing and authentication. */
export function createAuthHandlers(set: SetTVStore, get: GetTVStore) {
  return {
    ...createTokenHandlers(set, get),
    ...createAuthFlowHandlers(set, get),
    ...createSessionHandlers(set, get),
    ...createAuthenticateResponseHandler(get),
  };
}
