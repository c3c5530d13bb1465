import { expect, it, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { placesOf } from '../persistence/storagePlaces';
import { DeviceBindPersistence } from './deviceBindPersistence';

const KEY = '@quenvaris:device_bind';
const FILE = 'file:///data/documents/quenvaris-device-bind.txt';
const A = 'AB'.repeat(16);
const B = 'cd'.repeat(32);

const bindOf = (tv: MemoryDevice) =>
  new DeviceBindPersistence(placesOf(tv), tv.random).getOrCreateDeviceBind();

it('is made once for an installation, whatever is lost afterwards', async () => {
  const tv = createMemoryDevice();
  const persistence = new DeviceBindPersistence(placesOf(tv), tv.random);
  const [first, second] = await Promise.all([
    persistence.getOrCreateDeviceBind(),
    persistence.getOrCreateDeviceBind(),
  ]);
  expect(first).toMatch(/^[0-9a-f]{64}$/);
  expect(second).toBe(first);

  tv.storage.entries.clear();
  tv.secureStorage.entries.clear();
  const restarted = tv.restart();
  expect(await bindOf(restarted)).toBe(first);
  await vi.waitFor(() => expect(restarted.storage.entries.get(KEY)).toBe(first));
});

it('is the one of the first layer where they disagree, as it is stored there', async () => {
  const tv = createMemoryDevice();
  tv.storage.entries.set(KEY, ` ${A}\n`);
  tv.secureStorage.entries.set(KEY, 'too short');
  tv.files.put(FILE, B);
  expect(await bindOf(tv)).toBe(A);
  await vi.waitFor(async () => expect(await tv.files.readText(FILE)).toBe(A));
});

it('stays the same while the player runs when nothing can store it', async () => {
  const tv = createMemoryDevice();
  tv.storage.fail('set');
  tv.secureStorage.fail('set');
  tv.files.fail('writeText');
  const persistence = new DeviceBindPersistence(placesOf(tv), tv.random);
  const bind = await persistence.getOrCreateDeviceBind();
  expect(bind).toMatch(/^[0-9a-f]{64}$/);
  expect(await persistence.getOrCreateDeviceBind()).toBe(bind);
});
