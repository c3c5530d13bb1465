import { expect, test } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { BatchStorageService } from './BatchStorageService';
import { placesOf } from './storagePlaces';
import { StorageRoute } from './StorageRoute';

test('settings come back together, whatever one of them has, and the login stays a secret', async () => {
  const device = createMemoryDevice();
  const service = new BatchStorageService(new StorageRoute(placesOf(device)));
  await service.saveAllStoreSettings({ audio: { muted: true }, auth: { token: 'secret' } });
  device.storage.entries.set('@orientation_preferences', '{"orien');
  expect(await service.loadAllStoreSettings()).toEqual({
    audio: { muted: true },
    orientation: null,
    auth: { token: 'secret' },
    priceTable: null,
  });
  expect([...device.storage.entries.values()].join()).not.toContain('secret');

  device.storage.fail('get');
  const results = await service.batchOperation([
    { key: 'a', operation: 'get' },
    { key: 'b', operation: 'set', value: '1' },
  ]);
  expect(results).toMatchObject([
    { key: 'a', value: null },
    { key: 'b', value: '1' },
  ]);
  expect(results.map(({ error }) => error === undefined)).toEqual([false, true]);
});
