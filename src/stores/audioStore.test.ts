import { afterEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../platform/memory';

const KEY = '@quenvaris_audio_settings';

const MUTED = { muted: true, volume: 0.6, lastUpdated: null };

afterEach(() => void vi.useRealTimers());

async function start(stored?: object, device = createMemoryDevice()) {
  if (stored) device.storage.entries.set(KEY, JSON.stringify(stored));
  vi.resetModules();
  vi.doMock('../platform/current', () => ({ current: device }));
  const { useAudioStore, forgetAudioSettings } = await import('./audioStore');
  return { device, store: useAudioStore, storage: device.storage, forget: forgetAudioSettings };
}

async function startAndRead(stored?: object, device?: MemoryDevice) {
  const started = await start(stored, device);
  await vi.waitFor(() => expect(started.store.getState().isLoading).toBe(false));
  return started;
}

test('the dashboard sets the sound, in whatever spelling, and it outlives a restart', async () => {
  const { store, storage } = await startAndRead(MUTED);
  expect(store.getState()).toMatchObject({ globalMuted: true, globalVolume: 0.6 });
  const { handleAudioControlMessage: tell } = store.getState();

  const cases: [object, number, boolean][] = [
    [{ action: 'set_volume', volume: '0.5' }, 0.5, false],
    [{ action: 'MUTE' }, 0.5, true],
    [{ data: { action: 'unmute' } }, 0.5, false],
    [{ action: 'set_volume', volume: 'alto' }, 0.5, false],
    [{ action: 'set_volume', volume: 0 }, 0, true],
    [{ action: 'set_volume', volume: 1.7 }, 1, false],
  ];
  for (const [message, globalVolume, globalMuted] of cases) {
    tell(message);
    expect(store.getState(), JSON.stringify(message)).toMatchObject({ globalVolume, globalMuted });
  }
  await vi.waitFor(() =>
    expect(JSON.parse(storage.entries.get(KEY) ?? '')).toMatchObject({ muted: false, volume: 1 }),
  );
});

test('a disk that fails leaves the sound as it was set', async () => {
  const { store, storage } = await startAndRead();
  storage.fail('set');
  store.getState().setGlobalMuted(true);
  await vi.waitFor(() => expect(store.getState().error).toBe('Erro ao salvar configurações de áudio'));
  expect(store.getState().globalMuted).toBe(true);
});

test.each([
  { order: 'none', globalMuted: true, globalVolume: 0.6 },
  { order: 'unmute', globalMuted: false, globalVolume: 0.6 },
])('a muted shop stays muted also when its disk is busy at first; order: $order', async (expected) => {
  vi.useFakeTimers();
  const { order, ...sound } = expected;
  const device = createMemoryDevice();
  device.storage.fail('get');
  const { store, storage } = await start(MUTED, device);
  await vi.advanceTimersByTimeAsync(60_000);
  store.getState().handleAudioControlMessage({ action: order });
  storage.heal();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(store.getState()).toMatchObject({ ...sound, isLoading: false, error: null });
  expect(JSON.parse(storage.entries.get(KEY) ?? '')).toMatchObject({
    muted: sound.globalMuted,
    volume: sound.globalVolume,
  });
});

test('the sound outlives the loss of the key-value store, but no removal', async () => {
  const { device } = await startAndRead(MUTED);
  await vi.waitFor(() => expect(device.files.disk.usedSpace).toBeGreaterThan(0));
  device.storage.entries.clear();
  const next = await startAndRead(undefined, device.restart());
  expect(next.store.getState()).toMatchObject({ globalMuted: true, globalVolume: 0.6 });
  await next.forget();
  const last = await startAndRead(undefined, next.device.restart());
  expect(last.store.getState()).toMatchObject({ globalMuted: false, globalVolume: 0.8 });
});
