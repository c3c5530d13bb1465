import { afterEach, expect, test } from 'vitest';

import { sleep } from '../src/lib/sleep';
import { fileOf, shortPlaylist } from './playlists';
import { Television } from './Television';

const [PICTURE, FILM] = [1, 2];
/** What is on the screen is remembered within two seconds, and the disk may have other work. */
const REMEMBERED_MS = 5_000;
const START_MS = 5_000;

let tv: Television;

afterEach(() => tv.stop());

test.each([
  ['with the picture that was on the screen last', PICTURE, ['black', 'picture']],
  ['with a splash before a film', FILM, ['black', 'splash', 'film']],
])('a start without a network begins %s, and shows nothing else', async (_, number, expected) => {
  const playlist = shortPlaylist(60, [number]);
  const files = playlist.map(({ url }) => fileOf(url));
  tv = await Television.start();
  const screen = tv.service.pair(await tv.pairingCode());
  if (screen) screen.playlist = playlist;
  await tv.plays();
  await sleep(REMEMBERED_MS);
  tv.service.conditions.reachability = 'refuse';
  tv.service.drop();

  const { recording } = await tv.restartRecorded();
  await sleep(START_MS);
  const scenes = await recording.stop(files);
  const content = number === FILM ? 'film' : 'picture';
  expect(scenes.map(({ file, isBlack }) => (file ? content : isBlack ? 'black' : 'splash'))).toEqual(
    expected,
  );
});
