import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist, type Playlist } from '../../../../simulator/service/media/playlists';
import { sleep } from '../../../lib/sleep';
import { Television } from '../testing/Television';

const MINUTE = 60_000;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
});

afterEach(() => {
  vi.useRealTimers();
});

test('a screen that was paired while the server had trouble gets its playlist after it', async () => {
  tv.server.conditions.failWith = 500;
  await tv.pair();
  await tv.pass(MINUTE);
  expect(tv.state).toMatchObject({ authenticated: true, medias: [] });
  tv.server.conditions.failWith = null;
  await tv.pass(5 * MINUTE);
  expect(tv.state.medias).toHaveLength(5);
});

test.each([
  ['without a network', () => tv.loseNetwork()],
  ['whose server says in a success that it has failed', () => (tv.server.conditions.failWith = 200)],
])('a screen %s goes on with its playlist', async (_, strike) => {
  await tv.pair();
  await tv.pass(5000);
  const { medias } = tv.state;
  strike();
  await tv.pass(11 * MINUTE);
  expect(medias).toHaveLength(5);
  expect(tv.state.medias).toBe(medias);
});

test('a disk that was too busy for the start gives the playlist that a server in trouble doesn’t', async () => {
  await tv.pair();
  await tv.pass(MINUTE);
  tv.server.conditions.failWith = 500;
  const next = tv.device.restart();
  next.storage.fail('get');
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  await tv.restart();
  expect(tv.state).toMatchObject({ connected: true, medias: [] });
  next.storage.heal();
  await tv.pass(6 * MINUTE);
  expect(tv.state.medias).toHaveLength(5);
});

test('a restart before the first file of a new playlist has come leaves the old playlist on the screen', async () => {
  await tv.pair();
  await tv.pass(MINUTE);
  const { tvId, medias } = tv.state;
  tv.server.conditions.mediaTrouble = '503';
  const newest = numberedPlaylist(2);
  tv.server.sendPlaylist(tvId, { medias: newest });
  await tv.pass(MINUTE);
  await tv.restart();
  const idsOf = (list: readonly { id: string }[]) => list.map(({ id }) => id);
  expect(idsOf(tv.state.medias)).toEqual(idsOf(medias));
  tv.server.conditions.mediaTrouble = 'none';
  await tv.pass(5 * MINUTE);
  expect(idsOf(tv.state.medias)).toEqual(idsOf(newest));
});

test('a restart goes on at the place where the screen was, also when its item comes twice', async () => {
  await tv.pair();
  const [bread, milk] = numberedPlaylist(2);
  tv.server.sendPlaylist(tv.state.tvId, { medias: [bread, milk, bread, milk].flatMap((item) => item ?? []) });
  await tv.pass(MINUTE);
  tv.loseNetwork();
  tv.state.goToMedia(2);
  // Long enough for the place to be on the disk; each item has five seconds.
  await tv.pass(3000);
  expect(tv.state.currentMediaIndex).toBe(2);
  const places: number[] = [];
  await tv.restart((store) => store.subscribe(({ currentMediaIndex }) => places.push(currentMediaIndex)));
  expect(places.find((place) => place > 0)).toBe(2);
  expect(tv.state.medias).toHaveLength(4);
});

test('what the owner changes while a television starts is there when it is connected', async () => {
  await tv.pair();
  await tv.pass(MINUTE);
  const [screen] = tv.server.screens.all();
  const newest = numberedPlaylist(2);
  // By then it has asked for its playlist, and the server has nobody yet to tell of a new one.
  await tv.restart((store) =>
    store.subscribe(({ connected }) => screen && connected && (screen.playlist = newest)),
  );
  expect(tv.state.medias.map(({ id }) => id)).toEqual(newest.map(({ id }) => id));
});

test.each([
  ['a list', (medias: Playlist) => tv.server.sendPlaylist(tv.state.tvId, { medias })],
  [
    'a notice',
    (playlist: Playlist) => {
      Object.assign(tv.server.screens.find(tv.state.tvId) ?? {}, { playlist });
      tv.server.send(tv.state.tvId, { type: 'playlist_sync', data: {} });
    },
  ],
])(
  'what the owner changes while an answer is on its way plays right after it, told by %s',
  async (_, tell) => {
    await tv.pair();
    await tv.pass(MINUTE);
    tv.device.server.answer(/\/api\/media$/, async () => {
      const body = tv.server.screens.find(tv.state.tvId)?.playlist;
      await sleep(10_000);
      return { body };
    });
    void tv.state.refreshMediasNow('test', true);
    for (const count of [1, 2, 3]) {
      await tv.pass(3000);
      tell(numberedPlaylist(count));
    }
    await tv.pass(15_000);
    expect(tv.state.medias).toHaveLength(3);
  },
);

test('files that a portal refused all night come as soon as the server answers again', async () => {
  tv.server.conditions.mediaTrouble = '403';
  await tv.pair();
  await tv.pass(480 * MINUTE);
  expect(tv.state.medias).toHaveLength(0);
  tv.server.conditions.mediaTrouble = 'none';
  tv.server.drop();
  await tv.pass(MINUTE);
  expect(tv.state.medias).toHaveLength(5);
});

test('a token that has died before its time, as a wrong clock makes it seem, is renewed', async () => {
  await tv.pair();
  await tv.pass(MINUTE);
  const { tvId, token } = tv.state;
  tv.server.expireAccessToken(tvId);
  tv.server.drop();
  await tv.pass(6 * MINUTE);
  expect(tv.state.token).not.toBe(token);
  expect(tv.server.connections(tvId).map(({ isAuthenticated }) => isAuthenticated)).toEqual([true]);
});

test('a server that refuses every new token for the playlist is asked for fewer and fewer', async () => {
  await tv.pair();
  tv.device.server.answer(/\/api\/media$/, { status: 401, body: {} });
  await tv.pass(180 * MINUTE);
  const renewals = tv.device.server.requests.filter(({ url }) => url.endsWith('/refresh-token'));
  expect(renewals.length).toBeLessThan(15);
  expect(tv.state.authenticated).toBe(true);
});

test('a screen that was removed while nobody could tell it shows a new code', async () => {
  await tv.pair();
  await tv.pass(MINUTE);
  vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
  Object.assign(tv.server.conditions, { refusesAccessTokens: true, refusesRefreshTokens: true });
  await tv.pass(6 * MINUTE);
  expect(tv.state).toMatchObject({ authenticated: false, token: null, tvState: 'waiting_pairing' });
  expect(tv.showsGoodCode).toBe(true);
});

test('a locked screen asks for no playlist, and an unlocked one keeps up with the server again', async () => {
  await tv.pair();
  await tv.pass(MINUTE);
  const fetches = () => tv.device.server.requests.filter(({ url }) => url.endsWith('/api/media')).length;
  const before = fetches();
  tv.state.applyScreenLock(true);
  await tv.pass(11 * MINUTE);
  expect(fetches()).toBe(before);
  vi.spyOn(Math, 'random').mockReturnValue(0.9);
  tv.state.applyScreenLock(false);
  await tv.pass(MINUTE);
  expect(fetches()).toBe(before + 1);
  await tv.pass(10 * MINUTE);
  expect(fetches()).toBe(before + 3);
});

test('a playlist that arrives when the screen has lost its account is not played', async () => {
  await tv.pair();
  let answer = (_body: object) => {};
  tv.device.server.answer(/\/api\/media$/, () => new Promise((send) => (answer = (body) => send({ body }))));
  const refreshing = tv.state.refreshMediasNow('test', true);
  tv.server.remove(tv.state.tvId);
  await tv.pass(20_000);
  answer([{ id: 'a', url: 'https://x/a.jpg', isActive: true }]);
  await refreshing;
  expect(tv.state).toMatchObject({ authenticated: false, tvState: 'waiting_pairing', medias: [] });
});
