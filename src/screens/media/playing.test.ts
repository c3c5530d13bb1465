import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { samplePlaylist } from '../../../simulator/service/media/playlists';
import type { FilmTrouble } from '../../stores/tv/testing/ClockedVideoPlayers';
import { Television } from '../../stores/tv/testing/Television';

const MINUTE = 60_000;
const [PICTURE, FILM, OTHER_FILM] = [1, 2, 4];

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 2, 50) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});
afterEach(() => void vi.useRealTimers());

interface Proof {
  mediaId: string;
  startedAt: string;
  viewTimeSec: number;
  status: string;
}

/** A paired screen with these samples of the service for a playlist; each lasts ten seconds. */
async function start(numbers: readonly number[], trouble?: FilmTrouble) {
  const tv = new Television();
  tv.films.duration = 10;
  if (trouble) tv.films.troubles.set('.mp4', trouble);
  await tv.start();
  await tv.pair();
  setPlaylist(tv, numbers);
  await tv.state.refreshMediasNow('test', true);
  return tv;
}

function setPlaylist(tv: Television, numbers: readonly number[]): void {
  const samples = samplePlaylist();
  const [screen] = tv.server.screens.all();
  if (!screen) throw new Error('No screen');
  screen.playlist = numbers.flatMap((number, order) => {
    const item = samples.find(({ id }) => id === `amostra-${number}`);
    return item ? [{ ...item, order, displayDuration: 10 }] : [];
  });
}

/** Those that the service still holds, the newest last. */
function proofs(tv: Television): Proof[] {
  const { latest } = tv.server.reports.of('/api/metrics/play/batch');
  return [...latest].reverse().flatMap(({ body }) => (body as { events: Proof[] }).events);
}

const shown = (tv: Television, count: number) =>
  proofs(tv)
    .slice(-count)
    .map(({ mediaId, viewTimeSec, status }) => {
      const seconds = `${mediaId.replace('amostra-', '')}: ${viewTimeSec}`;
      return status === 'completed' ? seconds : `${seconds} ${status}`;
    })
    .sort();

test.each<[string, number[], FilmTrouble | undefined, string[], number]>([
  ['an image that follows itself', [PICTURE, PICTURE, FILM], undefined, ['1: 10', '1: 10', '2: 10'], 0],
  ['a film that is first and last', [FILM, OTHER_FILM, FILM], undefined, ['2: 10', '2: 10', '4: 10'], 0],
  ['a film that can’t be decoded', [PICTURE, FILM], 'broken', ['1: 10', '1: 10'], 1],
  ['a film of which only the sound can be played', [PICTURE, FILM], 'unseen', ['1: 10', '2: 0 error'], 0],
  ['a film that always stands still', [PICTURE, FILM], 'stuck', ['1: 10', '2: 14 error'], 0],
  ['a film that never says that it is over', [PICTURE, FILM], 'endless', ['1: 10', '2: 12'], 0],
])('%s leaves everything its turn', async (_, numbers, trouble, expected, reloads) => {
  const tv = await start(numbers, trouble);
  await tv.pass(9 * MINUTE);
  expect(shown(tv, expected.length)).toEqual(expected);
  expect(tv.reloads).toBe(reloads);
});

test('a film that has failed makes way, also when a list comes just then', async () => {
  const tv = await start([PICTURE, FILM], 'broken');
  const isFilm = () => tv.state.medias[tv.state.currentMediaIndex]?.id === `amostra-${FILM}`;
  await tv.pass(5 * MINUTE);
  for (let turn = 0; turn < 5; turn++) {
    while (!isFilm()) await tv.pass(50);
    await tv.pass(100 * turn);
    await tv.state.refreshMediasNow('test', true);
    await tv.pass(1000);
    expect(isFilm()).toBe(false);
  }
});

test('a screen that could show nothing for an hour shows a good new item at once', async () => {
  const tv = await start([FILM, OTHER_FILM], 'broken');
  await tv.pass(60 * MINUTE);
  setPlaylist(tv, [FILM, OTHER_FILM, PICTURE]);
  await tv.state.refreshMediasNow('test', true);
  await tv.pass(4000);
  expect(tv.shown).toMatchObject([expect.stringContaining('.jpg')]);
});

test.each([1, 2])(
  'a damaged picture that is all there is (%d×) comes back, and wasn’t seen until then',
  async (times) => {
    const tv = await start(Array<number>(times).fill(PICTURE));
    const [picture = ''] = tv.shown;
    const firstByte = () => tv.device.files.disk.find(picture)?.bytes[0];
    tv.device.files.put(picture, new Uint8Array(tv.device.files.disk.find(picture)?.bytes.length ?? 0));
    tv.loseNetwork();
    await tv.restart();
    await tv.pass(2 * MINUTE);
    expect(firstByte()).toBe(0);
    const damagedUntil = Date.now();
    tv.findNetwork();
    await tv.pass(2 * MINUTE);
    expect(firstByte()).not.toBe(0);
    expect(shown(tv, 3)).toEqual(['1: 10', '1: 10', '1: 10']);
    const unseen = proofs(tv).filter(({ startedAt }) => Date.parse(startedAt) < damagedUntil);
    expect(unseen.filter(({ viewTimeSec }) => viewTimeSec > 0)).toEqual([]);
  },
);

test('a picture that has failed once is drawn only once at its next turn: a weak device has no room for two', async () => {
  const tv = await start([PICTURE, FILM]);
  while (!tv.shown[0]?.endsWith('.jpg')) await tv.pass(1000);
  const [picture = ''] = tv.shown;
  const good = tv.device.files.disk.find(picture)?.bytes ?? '';
  tv.device.files.put(picture, new Uint8Array(good.length));
  await tv.pass(25_000);
  tv.device.files.put(picture, good);
  const draw = vi.spyOn(tv as unknown as { drawPicture(source: string): void }, 'drawPicture');
  while (!tv.shown[0]?.endsWith('.jpg')) await tv.pass(1000);
  expect(draw).toHaveBeenCalledOnce();
});

test('a picture that fails at every turn is loaded once at each', async () => {
  const tv = await start([PICTURE, FILM]);
  await tv.pass(MINUTE);
  while (!tv.shown[0]?.endsWith('.jpg')) await tv.pass(1000);
  const [picture = ''] = tv.shown;
  tv.device.files.put(picture, new Uint8Array(tv.device.files.disk.find(picture)?.bytes.length ?? 0));
  tv.loseNetwork();
  await tv.pass(5 * MINUTE);
  const told = vi.mocked(console.error).mock.calls.flat().map(String);
  const count = (text: string) => told.filter((line) => line.includes(text)).length;
  expect(count('Image load error')).toBeGreaterThan(1);
  expect(count('Image load error')).toBe(count('Erro na mídia'));
});

test('a disk that answers late for a while takes nothing from the screen', async () => {
  const tv = await start([FILM, PICTURE, OTHER_FILM]);
  await tv.pass(MINUTE);
  const { files } = tv.device;
  const info = files.info.bind(files);
  vi.spyOn(files, 'info').mockImplementation(async (...args) => {
    await new Promise((resolve) => setTimeout(resolve, 25_000));
    return info(...args);
  });
  await tv.pass(10 * MINUTE);
  expect(shown(tv, 6)).toEqual(['1: 10', '1: 10', '2: 10', '2: 10', '4: 10', '4: 10']);
});

test.each([300, 120_000])('a film goes on after %d ms behind something else', async (ms) => {
  const tv = await start([FILM, OTHER_FILM]);
  tv.films.duration = 600;
  await tv.pass(MINUTE);
  expect(tv.films.playing).toHaveLength(1);
  tv.device.intents.refusesReturn = true;
  tv.device.applicationState.change('background');
  await tv.pass(ms);
  expect(tv.films.playing).toEqual([]);
  tv.device.applicationState.change('active');
  await tv.pass(1000);
  expect(tv.films.playing).toHaveLength(1);
});

test('a night in which no restart succeeds leaves no item standing', async () => {
  const tv = await start([PICTURE, FILM]);
  const reload = vi.fn(async () => undefined);
  tv.device.updater.reload = reload;
  const starts = new Set<number>();
  await tv.pass(5 * MINUTE);
  tv.loseNetwork();
  await tv.pass(30 * MINUTE);
  tv.findNetwork();
  for (let minute = 0; minute < 20; minute++) {
    await tv.pass(MINUTE);
    for (const { startedAt } of proofs(tv)) starts.add(Date.parse(startedAt));
  }
  expect(reload).toHaveBeenCalledOnce();
  const times = [...starts].sort((a, b) => a - b);
  const gaps = times.slice(1).map((time, i) => time - (times[i] ?? 0));
  // The platform gets its time for the restart.
  expect(Math.max(...gaps)).toBeLessThan(35_000);
});

test('the playlist goes on in a new window', async () => {
  const tv = await start([FILM, OTHER_FILM]);
  await tv.changeWindow();
  const played = new Set<string>();
  for (let seconds = 0; seconds < 60; seconds += 5) {
    await tv.pass(5000);
    for (const film of tv.films.playing) played.add(film);
  }
  expect([played.size, tv.films.open.size, tv.state.connected]).toEqual([2, 1, true]);
});

test('a paired screen with nothing to play and another network around it shows the way to that', async () => {
  const tv = await start([]);
  tv.loseNetwork();
  await tv.restart();
  await tv.press('Configurar Wi-Fi');
  expect(tv.device.intents.opened.at(-1)).toContain('WIFI_SETTINGS');
});
