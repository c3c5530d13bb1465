import { TV_STATES } from '../../../../constants/events';
import type { GetTVStore, TVStoreState } from '../../state';

export interface AuthenticatedScreen {
  token: string;
  userId: string;
  tvId: string;
  expiresAt?: string | null | undefined;
}

/** What the store holds once the screen is authenticated. */
export function buildAuthenticatedPatch(
  { token, userId, tvId, expiresAt }: AuthenticatedScreen,
  extra: Partial<TVStoreState> = {},
): Partial<TVStoreState> {
  return {
    authenticated: true,
    token,
    userId,
    tvId,
    expiresAt: expiresAt ?? null,
    tvState: TV_STATES.PAIRED,
    error: null,
    _disableAuthHydration: false,
    _suppressPersistedAuthHydrationUntil: null,
    ...extra,
  };
}

/** What is left of that once the login is given up, and with it the account's lock. */
export const LOGGED_OUT = {
  authenticated: false,
  token: null,
  userId: null,
  expiresAt: null,
  _tokenIssuedAt: null,
  isScreenLocked: false,
} satisfies Partial<TVStoreState>;

/** Takes over the server's screen lock, if it says anything about it. */
export function applyServerScreenLock(get: GetTVStore, locked: unknown): void {
  if (typeof locked === 'boolean') get().applyScreenLock(locked);
}
