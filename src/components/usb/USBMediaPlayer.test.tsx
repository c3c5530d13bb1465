// @vitest-environment happy-dom
import { act, render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { current } from '../../platform/current';
import { files } from '../../platform/views/testing/ModuleImage';
import { soundMix } from '../../services/sound/SoundMix';
import { toUSBMediaFile } from '../../services/usb/usbServices';
import { ClockedVideoPlayers } from '../../stores/tv/testing/ClockedVideoPlayers';
import { useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { USBMediaPlayer } from './USBMediaPlayer';

// Vitest moves these calls above the imports, so the player under test already gets the
// replacements.
vi.mock('expo-image', () => import('../../platform/views/testing/ModuleImage'));
vi.mock('../../platform/views/ImageView', () => import('../../platform/views/ImageView.android'));

/** Plays this one file of a stick. */
function play(type: 'image' | 'video', extension: string) {
  const filename = `oferta.${extension}`;
  const path = `/storage/usb/${filename}`;
  const file = toUSBMediaFile({ path, filename, type, size: 2048, lastModified: 1, extension });
  // The store is shared by all tests in here, so each call sets the playlist, its index and the
  // active flag anew.
  useUSBPlaylistStore.setState({ isPlaylistActive: true, playlist: [file], currentPlaylistIndex: 0 });
  return render(<USBMediaPlayer />);
}

test('a film is heard also where the dashboard has muted the screen', async () => {
  const films = new ClockedVideoPlayers();
  Object.assign(current, { videoPlayers: films });
  soundMix.set({ muted: true, volume: 0.2 });
  const { unmount } = play('video', 'mp4');
  // Exactly one film may be open, at full volume, although the mix above is muted and set to 0.2.
  await vi.waitFor(() => expect([...films.open].map(({ heardVolume }) => heardVolume)).toEqual([1]));
  unmount();
});

test('a stick that hangs leaves the screen to the shop’s own after a minute, however much is on it', async () => {
  vi.useFakeTimers();
  const films = new ClockedVideoPlayers();
  const create = films.create.bind(films);
  // A promise that never settles stands for a stick that no longer answers: the film neither loads
  // nor fails.
  films.create = (options) => Object.assign(create(options), { replace: () => new Promise(() => undefined) });
  Object.assign(current, { videoPlayers: films });
  const { unmount } = play('video', 'mp4');
  const [film] = useUSBPlaylistStore.getState().playlist;
  if (!film) throw new Error('No film');
  // Ten entries with ids of their own: if the minute counted for each file, the playlist would
  // still be active after 61 seconds.
  const playlist = Array.from({ length: 10 }, (_, index) => ({ ...film, id: `${index}` }));
  // Nothing has been seen of this playlist yet, whatever an earlier test left in the store.
  act(() => useUSBPlaylistStore.setState({ playlist, isPlaylistSeen: false }));
  await act(() => vi.advanceTimersByTimeAsync(61_000));
  expect(useUSBPlaylistStore.getState().isPlaylistActive).toBe(false);
  unmount();
  // Fake timers left on would stall whatever waits for real time in the next test.
  vi.useRealTimers();
});

test('a stick that comes back shows what its pictures are now', () => {
  const show = (content: string) => {
    // Path, size and date are the same both times and only the content differs, so a picture kept
    // from the first showing would give the old price again.
    files.set('/storage/usb/oferta.jpg', content);
    const { container, unmount } = play('image', 'jpg');
    const text = container.textContent;
    unmount();
    return text;
  };
  expect([show('R$ 10'), show('R$ 9')]).toEqual(['R$ 10', 'R$ 9']);
});
