/*
 * Checks what a pairing result does to a real store, with the clock faked and the device's storage
 * able to fail on demand. The apply helper puts a waiting screen in the store, hands over a result
 * and lets the retry pauses run out. The tests then look at the store, the stored record and the
 * requests for a playlist.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../../../platform/current';
import { tvIdentityManager } from '../../../../services/identity/tvIdentityManager';
import { mediaCacheService } from '../../../../services/mediaCacheService';
import { persistenceService } from '../../../../services/persistenceService';
import { createTVStore } from '../../tvStore';
import { applyPairingResult } from './applyPairingResult';

const RESULT = { token: 'header.payload.signature', userId: 'owner' };
const TV_ID = 'tv_11111111-1111-4111-8111-111111111111';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device.reset();
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The refresh is a stub that brings no media, so the playlist stays empty and the retries run to
 * the end. Their pauses add up to 3 + 6 + 10 = 19 s, which the 20 s here cover.
 */
async function apply(tvId: string) {
  const store = createTVStore();
  store.setState({ tvState: 'waiting_pairing', pairingCode: '123456' });
  const refresh = vi.spyOn(store.getState(), 'refreshMediasNow').mockResolvedValue();
  const applying = applyPairingResult(store.setState, store.getState, { ...RESULT, tvId }, 'restPolling');
  await vi.advanceTimersByTimeAsync(20_000);
  await applying;
  return { state: store.getState(), refresh };
}

test('without any id the screen stays as it is, and with a stored one it takes that', async () => {
  expect((await apply('  ')).state).toMatchObject({ authenticated: false, pairingCode: '123456' });
  expect(await persistenceService.getAuthData()).toBeNull();

  // The blank id above was rejected because nothing was stored yet; from here on there is an id to
  // fall back on.
  await tvIdentityManager.syncWithServer(TV_ID);
  expect((await apply('')).state).toMatchObject({ authenticated: true, tvId: TV_ID, pairingCode: '' });
  expect(await persistenceService.getAuthData()).toMatchObject({ ...RESULT, tvId: TV_ID });
});

test('no step that fails keeps the screen from being paired and from asking for its playlist', async () => {
  device.storage.fail('set');
  device.secureStorage.fail('set');
  device.files.fail('writeText');
  vi.spyOn(mediaCacheService, 'setDownloadsEnabled').mockImplementation(() => {
    throw new Error('no cache');
  });
  const { state, refresh } = await apply(TV_ID);
  expect(state).toMatchObject({ authenticated: true, tvState: 'paired', tvId: TV_ID, token: RESULT.token });
  expect(refresh.mock.calls.map(([reason]) => reason)).toEqual([
    'pair_completed',
    'pair_completed_retry',
    'pair_completed_retry',
    'pair_completed_retry',
  ]);
});
