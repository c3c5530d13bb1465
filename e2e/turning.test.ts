import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { shortPlaylist } from './playlists';
import { Television } from './Television';

let tv: Television;

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

test('a film goes on while the dashboard turns the screen, and fills it in every position', async () => {
  const screen = tv.service.pair(await tv.pairingCode());
  if (!screen) throw new Error('No screen shows this code.');
  const film = shortPlaylist(1, [2]).map((media) => ({ ...media, duration: 600 }));
  tv.service.sendPlaylist(screen.tvId, { medias: film });
  await vi.waitUntil(() => tv.film((video) => video.currentTime > 0.5).catch(() => false), {
    timeout: 30_000,
  });
  await tv.film((video) => {
    video.dataset['first'] = 'yes';
    video.addEventListener('emptied', () => (video.dataset['first'] = 'no'));
  });

  for (const orientation of ['landscape', 'portrait_inverted', 'landscape_inverted', 'portrait']) {
    tv.service.send(screen.tvId, { type: 'orientation_change_request', data: { orientation } });
    const turned = { current_orientation: orientation, is_locked: true };
    await vi.waitFor(
      () => expect(tv.service.reports.of('orientation_status').latest[0]?.body).toMatchObject(turned),
      { timeout: 10_000 },
    );
    await tv.plays();
    expect(await tv.film(({ dataset, paused }) => [dataset['first'], paused])).toEqual(['yes', false]);
  }
});
