import { expect, it, vi } from 'vitest';

import type { HardwareFacts } from '../../platform';
import { createMemoryDevice } from '../../platform/memory';
import { DeviceIdentity } from '../device/deviceIdentity';
import { HttpError } from '../http/HttpError';
import { getLogger } from '../logging/getLogger';
import { TvRecoveryService } from './tvRecoveryService';

const ANSWER = {
  tv_id: 'tv_12345678',
  user_id: 'user',
  access_token: 'access',
  refresh_token: 'refresh',
  expires_at: '2126-01-01T00:00:00Z',
  refresh_expires_at: '2026-02-01T00:00:00Z',
  recovery_count: 2,
};
const PAIRING = {
  tvId: 'tv_12345678',
  userId: 'user',
  token: 'access',
  refreshToken: 'refresh',
  expiresAt: '2126-01-01T00:00:00Z',
  refreshExpiresAt: '2026-02-01T00:00:00Z',
  recoveryCount: 2,
};

function recoveryOn(
  hardware: Partial<HardwareFacts>,
  answer: () => Promise<unknown>,
  bind: string | null = 'ab',
) {
  const postJson = vi.fn<(path: string, body: unknown) => Promise<unknown>>(answer);
  const recovery = new TvRecoveryService(
    new DeviceIdentity(createMemoryDevice({ hardware }).hardware),
    { getOrCreateDeviceBind: async () => bind },
    { postJson },
  );
  return { postJson, recovery };
}

it('describes the device and reads the pairing that the server remembers', async () => {
  const { recovery, postJson } = recoveryOn({ osBuildId: null }, async () => ANSWER);
  expect(await recovery.tryRecoverPairingByDevice()).toEqual(PAIRING);
  const [path, body] = postJson.mock.calls[0] ?? [];
  expect(path).toBe('/api/auth/tv/recover-by-device');
  expect(JSON.stringify(body)).toBe(
    '{"brand":"Memory","model":"Test TV","platform_id":"0123456789abcdef",' +
      '"os_build_fingerprint":"memory/test/tv:12/1:user/release-keys",' +
      '"app_installation_time":1704067200000,"device_bind":"ab"}',
  );
});

it.each<[string, Partial<HardwareFacts>]>([
  ['tvRecovery.skipped.no_identifiers', { brand: 'unknown', model: null, androidId: () => null }],
  ['tvRecovery.skipped.invalid_platform_id', { androidId: () => '0000000000000000' }],
  ['tvRecovery.skipped.invalid_brand', { brand: 'Generic' }],
  ['tvRecovery.skipped.invalid_model', { model: 'android' }],
])('does not ask for a device that it can not tell from others: %s', async (reason, hardware) => {
  const info = vi.spyOn(getLogger('tv-recovery'), 'info');
  const noBuild = { osBuildFingerprint: null, osBuildId: null, osInternalBuildId: null };
  const { recovery, postJson } = recoveryOn({ ...noBuild, ...hardware }, async () => ANSWER);
  expect(await recovery.tryRecoverPairingByDevice()).toBeNull();
  expect(postJson).not.toHaveBeenCalled();
  expect(info).toHaveBeenCalledWith(reason);
});

const failing = (status: number, isFromApi = true) =>
  Promise.reject<unknown>(new HttpError(status, '', '{}', isFromApi));

it('finds no pairing of a device that the server says it does not know', async () => {
  expect(await recoveryOn({}, () => failing(404)).recovery.tryRecoverPairingByDevice()).toBeNull();
});

it.each<[string, () => Promise<unknown>]>([
  ['a server in trouble', () => failing(500)],
  ['a portal', () => failing(404, false)],
  ['half an answer', async () => ({ ...ANSWER, refresh_token: '' })],
  ['no answer', async () => ''],
])('does not take %s for that word', async (_, answer) => {
  await expect(recoveryOn({}, answer).recovery.tryRecoverPairingByDevice()).rejects.toThrow();
});
