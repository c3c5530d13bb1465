import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from './testing/Television';

const MINUTE = 60_000;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
  await tv.pair();
  await tv.pass(10_000);
});

afterEach(() => {
  vi.useRealTimers();
});

test('a screen whose media can’t be deleted shows none of them, and a code when they can', async () => {
  const { mediaCacheService } = await import('../../services/mediaCacheService');
  const obstruction = vi.spyOn(mediaCacheService, 'clearAll').mockRejectedValue(new Error('EBUSY'));
  tv.server.remove(tv.state.tvId);
  await tv.pass(20_000);
  expect(tv.state).toMatchObject({
    removalInProgress: true,
    authenticated: false,
    medias: [],
    _rawMedias: [],
  });

  // Somebody who switches it off and on has it connect before it is ready.
  tv.device.intents.refusesReturn = true;
  tv.device.applicationState.change('background');
  await tv.pass(2000);
  tv.device.applicationState.change('active');
  await tv.pass(10_000);
  expect(tv.state).toMatchObject({ connected: true, pairingCode: '' });

  obstruction.mockRestore();
  await tv.pass(MINUTE);
  expect(tv.state.removalInProgress).toBe(false);
  expect(tv.showsGoodCode).toBe(true);
});

test('a disk that refuses for good doesn’t keep the screen from a new owner', async () => {
  const { mediaCacheService } = await import('../../services/mediaCacheService');
  vi.spyOn(mediaCacheService, 'getCacheSize').mockResolvedValue(1);
  tv.server.remove(tv.state.tvId);
  await tv.pass(4 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
});

test('a screen that changes hands shows a code, though the server knows its device, and plays for the next owner', async () => {
  await tv.restart();
  vi.spyOn(tv.server.screens, 'remove').mockReturnValue();
  tv.server.close(4001, 'tv_ownership_changed');
  await tv.pass(MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  await tv.pair();
  await tv.pass(MINUTE);
  expect(tv.state).toMatchObject({ authenticated: true, tvState: 'playing' });
});

test('a copied television that was sent away doesn’t take the other one’s login, and gets one of its own', async () => {
  await tv.restart();
  vi.spyOn(tv.server.screens, 'remove').mockReturnValue();
  const recover = vi.spyOn(tv.server.screens, 'recover');
  tv.server.close(4001, 'tv_id_cloned_device');
  await tv.pass(MINUTE);
  await tv.restart();
  await tv.pass(10 * MINUTE);
  expect(recover).not.toHaveBeenCalled();
  expect(tv.showsGoodCode).toBe(true);

  await tv.pair();
  const { tvId } = tv.state;
  tv.device.secureStorage.entries.clear();
  tv.device.storage.entries.delete('@quenvaris:tv_data');
  await tv.restart();
  await tv.pass(MINUTE);
  expect(tv.state).toMatchObject({ authenticated: true, tvId });
});

test('a copied television that loses its power while it resets doesn’t ask for a pairing as the other one', async () => {
  const { tvId } = tv.state;
  vi.spyOn(tv.server.screens, 'remove').mockReturnValue();
  tv.device.secureStorage.hang('delete', { only: '@quenvaris:tv_data' });
  tv.server.close(4001, 'tv_id_cloned_device');
  await tv.pass(10_000);
  await tv.restart();
  expect(tv.showsGoodCode).toBe(true);
  expect(tv.state.tvId).not.toBe(tvId);
});

test('whatever else fails, login and identity are gone in the end', async () => {
  const { tvId } = tv.state;
  const { persistenceService } = await import('../../services/persistenceService');
  const { tvIdentityManager } = await import('../../services/identity/tvIdentityManager');
  vi.spyOn(persistenceService, 'clearAllData').mockRejectedValue(new Error('storage'));
  tv.server.remove(tvId);
  await tv.pass(MINUTE);
  expect(await persistenceService.getAuthData()).toBeNull();
  expect(await tvIdentityManager.peek()).not.toBe(tvId);
  expect(tv.showsGoodCode).toBe(true);
});

test('whoever knows the id that a screen had does not get the login of its next owner', async () => {
  const { tvId } = tv.state;
  tv.server.conditions.pairingRoad = 'polling';
  tv.server.remove(tvId);
  await tv.pass(MINUTE);
  expect(tv.server.pair(tv.state.pairingCode)).not.toBeNull();
  const answer = await tv.device.http(`https://api.quenvaris.com/api/auth/tv/pairing-result/${tvId}`, {});
  expect(await answer.text()).not.toContain('accessToken');
  await tv.pass(MINUTE);
  expect(tv.state.authenticated).toBe(true);
});

test('neither a maintenance window nor a late lock of the old owner is left to the next one', async () => {
  const { tvId } = tv.state;
  const { isMaintenanceModeActive } = await import('../../services/deviceControl/maintenanceMode');
  tv.server.send(tvId, { type: 'tv_maintenance_mode', data: { enabled: true } });
  await tv.pass(1000);
  expect(isMaintenanceModeActive()).toBe(true);
  tv.server.remove(tvId);
  await tv.pass(MINUTE);
  expect(isMaintenanceModeActive()).toBe(false);
  expect(tv.memory).not.toContain('server_request');

  tv.server.send(tv.state.tvId, { type: 'screen_lock_request', data: {} });
  await tv.pass(1000);
  expect(tv.text).toContain(tv.state.pairingCode);
  await tv.pair();
  await tv.pass(MINUTE);
  expect(tv.state).toMatchObject({ authenticated: true, isScreenLocked: false });
});

test('a lock that the disk took only after the removal doesn’t come back for the next owner', async () => {
  tv.device.storage.fail('set', { only: '@quenvaris:screen_lock' });
  await tv.command('screen_lock_request');
  tv.device.storage.heal();
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  await tv.pair();
  tv.loseNetwork();
  await tv.restart();
  expect(tv.state).toMatchObject({ authenticated: true, isScreenLocked: false });
});

test('the live log ends with the pairing, and the next owner reads nothing of the last one’s time', async () => {
  const { tvId } = tv.state;
  tv.server.send(tvId, { type: 'log_stream_start', data: { sessionId: 's1', adminConnectionId: 'a1' } });
  await tv.pass(5000);
  const { LogBufferService } = await import('../../services/logBuffer');
  const { getLogger } = await import('../../services/logging/getLogger');
  const buffer = LogBufferService.getInstance();
  getLogger('test').info('Promoção do dono');
  expect(buffer.isCurrentlyStreaming()).toBe(true);
  expect(JSON.stringify(buffer.getRecentLogs())).toContain('Promoção do dono');
  tv.server.remove(tvId);
  await tv.pass(MINUTE);
  expect(buffer.isCurrentlyStreaming()).toBe(false);
  expect(JSON.stringify(buffer.getRecentLogs())).not.toContain('Promoção do dono');
});

test('a screen that is turned away after its reset takes a new id, and knocks ever more seldom', async () => {
  const { tvId } = tv.state;
  const turnAway = () => tv.server.close(4001, 'tv_deleted_by_owner');
  const connect = vi.spyOn(tv.server, 'connect');
  const refusing = setInterval(turnAway, 100);
  await tv.pass(60 * MINUTE);
  clearInterval(refusing);
  expect(connect.mock.calls.length).toBeLessThan(20);
  expect(tv.state.tvId).not.toBe(tvId);
  await tv.pass(15 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
});
