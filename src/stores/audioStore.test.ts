import { expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../platform/memory';

const KEY = '@quenvaris_audio_settings';

async function start(stored?: object) {
  const device = createMemoryDevice();
  if (stored) device.storage.entries.set(KEY, JSON.stringify(stored));
  vi.resetModules();
  vi.doMock('../platform/current', () => ({ current: device }));
  const { useAudioStore } = await import('./audioStore');
  await vi.waitFor(() => expect(useAudioStore.getState().isLoading).toBe(false));
  return { store: useAudioStore, storage: device.storage };
}

test('the dashboard sets the sound, in whatever spelling, and it outlives a restart', async () => {
  const { store, storage } = await start({ muted: true, volume: 0.6, lastUpdated: null });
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
  const { store, storage } = await start();
  storage.fail('set');
  store.getState().setGlobalMuted(true);
  await vi.waitFor(() => expect(store.getState().error).toBe('Erro ao salvar configurações de áudio'));
  expect(store.getState().globalMuted).toBe(true);
});
