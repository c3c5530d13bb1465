/** The screen's login in the store: where it begins, is renewed and ends, and the one question whether there is one. */
import { keepTrying } from '../../../lib/keepTrying';
import { guarded } from '../../../lib/guarded';
import { uptimeMs } from '../../../lib/Stopwatch';
import { withoutAbsent } from '../../../lib/withoutAbsent';
import type { PairingResult } from '../../../services/auth/authTokenResponse';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { persistenceService } from '../../../services/persistenceService';
import { useLocalModeStore } from '../../localModeStore';
import type { TVStoreApi, TVStorePatch, TVStoreState } from '../state';

const log = getLogger('tv-store');

const STORAGE_RETRY = { baseMs: 5_000, maxMs: 600_000, isLater: true };

type Login = Pick<PairingResult, 'token' | 'userId' | 'tvId' | 'expiresAt'>;

/** Whether the screen belongs to an account. */
export function holdsLogin({
  authenticated,
  token,
  userId,
}: Pick<TVStoreState, 'authenticated' | 'token' | 'userId'>): boolean {
  return authenticated && Boolean(token && userId);
}

/** Makes the screen part of an account. Nothing of its pairing is left to be seen. */
export function beginSession(
  store: TVStoreApi,
  login: Login,
  { isStored = false }: { isStored?: boolean } = {},
): void {
  // A reset has turned them off, and whichever way the login comes, the screen has something to play again.
  mediaCacheService.setDownloadsEnabled(true);
  store.setState({ ...buildAuthenticatedPatch(login), _tokenIssuedAt: isStored ? null : uptimeMs() });
  store.getState()._webSocketService?.pairing.markPairingCodeAsUsed();
}

function buildAuthenticatedPatch({ token, userId, tvId, expiresAt }: Login): TVStorePatch {
  return {
    authenticated: true,
    token,
    userId,
    tvId,
    expiresAt: expiresAt ?? null,
    error: null,
    _resetsInARow: 0,
    _wasRemoved: false,
    _deviceMisses: 0,
  };
}

/** For the next start. Never rejects: a storage that refuses is asked again for as long as the screen has this login. */
export async function storeLogin(store: TVStoreApi, login: PairingResult): Promise<void> {
  if (!(await tryToStore(login))) void storeLater(store, login);
}

async function storeLater(store: TVStoreApi, login: PairingResult): Promise<void> {
  const isStillHeld = () => store.getState().token === login.token;
  await keepTrying(async () => !isStillHeld() || tryToStore(login), STORAGE_RETRY);
}

async function tryToStore(login: PairingResult): Promise<boolean> {
  const { token, userId, tvId, expiresAt } = login;
  const now = new Date().toISOString();
  const isStored = await guarded(log.error, 'Falha ao persistir dados de autenticação', async () => {
    const { refreshToken, refreshExpiresAt } = await renewalOf(login);
    await persistenceService.saveAuthData({
      token,
      userId,
      tvId,
      authenticatedAt: now,
      pairedAt: now,
      ...withoutAbsent({ refreshToken, expiresAt, refreshExpiresAt }),
    });
    return true;
  });
  return isStored === true;
}

/** A token that comes alone ends nothing: without the other one, the screen would lose its account when it expires. */
async function renewalOf(
  login: PairingResult,
): Promise<Pick<PairingResult, 'refreshToken' | 'refreshExpiresAt'>> {
  if (login.refreshToken) return login;
  const stored = await persistenceService.getAuthData();
  return stored?.userId === login.userId ? stored : login;
}

/** Puts a new token into the place of the old one. Does nothing for a screen that has left its account meanwhile. */
export function renewSession(
  store: TVStoreApi,
  { token, expiresAt, userId }: { token: string; expiresAt: string; userId?: string },
): void {
  const state = store.getState();
  if (!holdsLogin(state)) return;
  store.setState({ token, expiresAt, userId: userId || state.userId, _tokenIssuedAt: uptimeMs() });
}

interface SessionEnd {
  /** For a caller that removes the stored login itself, or wants it back at the next start. */
  keepStored?: boolean;
}

/** The one logout. The account's lock goes with it; the playlist stays for the case that the screen comes back. */
export function endSession(store: TVStoreApi, { keepStored = false }: SessionEnd = {}): void {
  store.setState({
    authenticated: false,
    token: null,
    userId: null,
    expiresAt: null,
    _tokenIssuedAt: null,
    isScreenLocked: false,
  });
  if (keepStored) return;
  // Where the choice was lost with the key-value store, only the login has told that the screen is an account's.
  void useLocalModeStore.getState().setMode('account');
  void guarded(log.error, 'Erro ao limpar o login armazenado', () => persistenceService.clearAuthData());
}
