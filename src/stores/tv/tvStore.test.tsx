import { beforeEach, expect, test } from 'vitest';

import { API_CONFIG } from '../../constants/apiConfig';
import { current as device } from '../../platform/current';
import { tokenLifecycle } from '../../services/auth/tokenLifecycle';
import { persistenceService } from '../../services/persistenceService';
import { initialState } from './state';
import { useTVStore } from './tvStore';

beforeEach(() => {
  device.reset();
  useTVStore.setState(initialState);
});

test('a token that is renewed at anybody’s wish reaches the store, unless the screen has left its account', async () => {
  const at = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();
  device.server.answer(`${API_CONFIG.apiBaseUrl}/api/auth/tv/refresh-token`, {
    body: { accessToken: 'new.access.token', refreshToken: 'new.refresh.token', expiresAt: at(7) },
  });
  await persistenceService.saveAuthData({
    token: 'old.access.token.of.the.screen',
    refreshToken: 'old.refresh.token',
    userId: 'owner',
    tvId: 'tv_11111111-1111-4111-8111-111111111111',
    authenticatedAt: at(-7),
    expiresAt: at(-1),
  });
  useTVStore.setState({ authenticated: true, token: 'old.access.token.of.the.screen', userId: 'owner' });
  await tokenLifecycle.ensureValidToken();
  expect(useTVStore.getState()).toMatchObject({ token: 'new.access.token', userId: 'owner' });

  useTVStore.setState({ authenticated: false, token: null });
  await tokenLifecycle.forceRefreshNow();
  expect(useTVStore.getState().token).toBeNull();
});
