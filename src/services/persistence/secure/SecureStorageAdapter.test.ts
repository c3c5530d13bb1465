/*
 * Runs the adapter against an in-memory device whose secure store can be made to fail, hang or
 * disappear. The tests share `device` and `adapter`, which `start` replaces together: a restart
 * keeps what was stored but gives a new adapter without its earlier pauses. `plain` and `secure`
 * look straight into the two stores, past the adapter, to show where a value really lies.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../../platform/memory';
import { SecureStorageAdapter } from './SecureStorageAdapter';

const KEY = '@quenvaris:tv_persistent_id';

let device: MemoryDevice;
let adapter: SecureStorageAdapter;

function start(on: MemoryDevice): void {
  device = on;
  adapter = new SecureStorageAdapter(on);
}

const plain = (key = KEY) => device.storage.entries.get(key);
const secure = (key = KEY) => device.secureStorage.entries.get(key);

beforeEach(() => {
  // Only the performance clock is faked, so a test can end a pause by advancing it while promises
  // and other timers run as usual.
  vi.useFakeTimers({ toFake: ['performance'] });
  start(createMemoryDevice());
});
afterEach(() => void vi.useRealTimers());

// 'é' takes two bytes in UTF-8, so 1024 of them fill the limit of 2048 exactly, and one 'x' more
// goes over it.
it.each([
  { name: '2048 bytes', value: 'é'.repeat(1024), isSecure: true },
  { name: '2049 bytes', value: `${'é'.repeat(1024)}x`, isSecure: false },
])('keeps a value of $name in the secure store: $isSecure', async ({ value, isSecure }) => {
  // Puts a secure copy in place first, which the oversized value must then delete, or reads would
  // find 'before'.
  await adapter.setItem(KEY, 'before');
  await adapter.setItem(KEY, value);
  expect([plain(), secure()]).toEqual(isSecure ? [undefined, value] : [value, undefined]);
  expect(await adapter.getItem(KEY)).toBe(value);
});

it('copies a plain value into the secure store once', async () => {
  device.storage.entries.set(KEY, 'a');
  // The failed copy takes its flag back, so the next read tries again and succeeds.
  device.secureStorage.fail('set', { times: 1 });
  expect(await adapter.getItem(KEY)).toBe('a');
  expect([secure(), plain(`${KEY}:migrated`)]).toEqual([undefined, undefined]);

  expect(await adapter.getItem(KEY)).toBe('a');
  expect([plain(), secure(), plain(`${KEY}:migrated`)]).toEqual(['a', 'a', 'true']);

  // The flag 'true' outlives the secure copy, so a lost copy is not made a second time.
  device.secureStorage.entries.clear();
  expect(await adapter.getItem(KEY)).toBe('a');
  expect(secure()).toBeUndefined();
});

describe('a failing secure store', () => {
  it('rests longer after each failure, and is as good as new after a success', async () => {
    const rests = async (seconds: number) => {
      device.secureStorage.fail('set', { times: 1 });
      await adapter.setItem(KEY, 'a');
      // Stops one millisecond before the pause ends, to pin its exact length from both sides.
      vi.advanceTimersByTime(seconds * 1000 - 1);
      const isResting = !(await adapter.isSecureStoreAvailable());
      vi.advanceTimersByTime(1);
      return isResting && (await adapter.isSecureStoreAvailable());
    };
    // Each pause doubles the last until 2560 s would follow 1280 s, where the cap of 1800 s takes
    // over.
    for (const seconds of [10, 20, 40, 80, 160, 320, 640, 1280, 1800, 1800]) {
      expect(await rests(seconds), `${seconds} s`).toBe(true);
    }
    await adapter.setItem(KEY, 'a');
    expect(await rests(10)).toBe(true);
  });

  it('never hides a newer value with its older one', async () => {
    await adapter.setItem(KEY, 'old');
    device.secureStorage.fail('set');
    device.secureStorage.fail('delete');
    // The failed write starts a pause, so the old copy can't be deleted and is listed as dead
    // instead.
    await adapter.setItem(KEY, 'new');
    expect(secure()).toBe('old');

    start(device.restart());
    expect(await adapter.getItem(KEY)).toBe('new');
    expect(secure()).not.toBe('old');

    // The plain store still holds 'new', so the last read is right only if the dead mark was
    // settled.
    await adapter.setItem(KEY, 'newest');
    start(device.restart());
    expect(await adapter.getItem(KEY)).toBe('newest');
  });

  it('does not bring back what was removed while it rested', async () => {
    await adapter.setItem(KEY, 'a');
    device.secureStorage.fail('get', { times: 1 });
    await expect(adapter.readItem(KEY)).rejects.toThrow('out of reach');

    await adapter.removeItem(KEY);
    expect(secure()).toBe('a');
    // Null is certain even during the pause, because the key is listed as dead.
    expect(await adapter.readItem(KEY)).toBeNull();

    start(device.restart());
    expect(await adapter.getItem(KEY)).toBeNull();
    expect(secure()).toBeUndefined();

    // A new value must not inherit the dead mark of the removed one.
    await adapter.setItem(KEY, 'b');
    start(device.restart());
    expect(await adapter.getItem(KEY)).toBe('b');
  });
});

it('reports a removal that leaves data behind, and does not read them', async () => {
  await adapter.setItem(KEY, 'a');
  // This delete reports success but removes nothing, so only the look afterwards can tell.
  vi.spyOn(device.secureStorage, 'delete').mockResolvedValue();
  await expect(adapter.removeItem(KEY)).rejects.toThrow(
    'Remoção incompleta para chave @quenvaris:tv_persis...: dados ainda presentes em secureStore',
  );
  expect(await adapter.getItem(KEY)).toBeNull();
});

it('does not undo a removal with a copy that was on its way', async () => {
  device.storage.entries.set(KEY, 'a');
  // The read takes the key's turn first and finishes its copy, then the removal clears value, copy
  // and flag.
  await Promise.all([adapter.getItem(KEY), adapter.removeItem(KEY)]);
  expect([plain(), secure(), plain(`${KEY}:migrated`)]).toEqual([undefined, undefined, undefined]);
});

it('works on a device without a secure store', async () => {
  device.secureStorage.isPresent = false;
  await adapter.setItem(KEY, 'a');
  expect(await adapter.getItem(KEY)).toBe('a');
  expect(await adapter.getStorageType()).toBe('async');
  await adapter.removeItem(KEY);
  expect(await adapter.readItem(KEY)).toBeNull();
});

describe('a key store that keeps somebody waiting', () => {
  const MARK = 'quenvaris_secret_call';
  const onLoss = vi.fn();

  beforeEach(async () => {
    // Fakes all timers now, since the waits for a hanging store must pass without real time.
    vi.useFakeTimers();
    onLoss.mockClear();
    adapter.onLoss(onLoss);
    // The value lies only in the secure store, so a start that avoids it can't answer from the
    // plain one.
    await adapter.setItem(KEY, 'a');
  });

  // Restarts until the value can be read again and returns how many starts failed before that.
  async function countStartsWithout(): Promise<number> {
    for (let count = 0; ; count += 1) {
      start(device.restart());
      const ask = vi.spyOn(device.secureStorage, 'get');
      const value = await adapter.readItem(KEY).catch(() => 'out of reach');
      // Lets the removal of the mark finish, which `readItem` doesn't wait for.
      await vi.advanceTimersByTimeAsync(0);
      if (value === 'a') return count;
      // And not empty.
      expect(value).toBe('out of reach');
      expect(ask).not.toHaveBeenCalled();
    }
  }

  it('is left alone for thirty starts when it has hung, and then tried again', async () => {
    device.secureStorage.hang('get');
    void adapter.getItem(KEY);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(onLoss).toHaveBeenCalledOnce();
    // The mark counts down from 30 by one per start; the thirtieth removes it and the next start
    // reads 'a'.
    expect(await countStartsWithout()).toBe(30);
    expect(plain(MARK)).toBeUndefined();
  });

  it('is left alone for one start when the power went meanwhile', async () => {
    device.secureStorage.hang('get');
    void adapter.getItem(KEY);
    // Too short to call the store hung, so the mark still says 1, as written before the call.
    await vi.advanceTimersByTimeAsync(1000);
    expect(await countStartsWithout()).toBe(1);
  });

  it('is as good as ever when it only had to wait for others', async () => {
    // Twelve seconds of other work stay below the 20 seconds after which the store counts as lost.
    void device.sharedThread.run(() => undefined, { ms: 12_000 });
    void adapter.getItem(KEY);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(onLoss).not.toHaveBeenCalled();
    expect(await adapter.readItem(KEY)).toBe('a');
    expect(await countStartsWithout()).toBe(0);
  });
});
