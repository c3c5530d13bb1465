import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../../stores/tv/testing/Television';

const MINUTE = 60_000;
const FOLDER = 'file:///data/documents/local_media/';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});
afterEach(() => void vi.useRealTimers());

/** A paired screen to which a phone once sent two films and a picture, before it had an account. */
async function start() {
  const tv = new Television();
  const names = ['upload_1_1.mp4', 'upload_2_1.jpg', 'upload_3_1.mp4'];
  for (const name of names) tv.device.files.put(FOLDER + name, new Uint8Array(10_240));
  await tv.start();
  await tv.pair();
  const [screen] = tv.server.screens.all();
  if (!screen) throw new Error('No screen');
  return { tv, screen, sent: () => names.filter((name) => tv.device.files.disk.find(FOLDER + name)) };
}

function endHours(screen: Awaited<ReturnType<typeof start>>['screen']): void {
  screen.playlist = screen.playlist.map((item) => ({ ...item, scheduleEnd: '2026-01-01T00:00:00Z' }));
}

test('while the account has nothing to show, what a phone has sent plays on, and nobody is told', async () => {
  const { tv, screen } = await start();
  const opening = vi.spyOn(tv.films, 'troubleOf');
  const reports = () => tv.server.reports.of('/api/metrics/play/batch').count;
  endHours(screen);
  await tv.state.refreshMediasNow('test', true);
  await tv.pass(2 * MINUTE);
  const before = reports();
  opening.mockClear();
  await tv.pass(10 * MINUTE);
  const shown = new Set(opening.mock.calls.map(([source]) => source));
  expect([...shown].sort()).toEqual([`${FOLDER}upload_1_1.mp4`, `${FOLDER}upload_3_1.mp4`]);
  expect(tv.text).toBe('');
  expect(reports()).toBe(before);
});

test('what of it can’t be shown leaves the television in peace, and is tried again', async () => {
  const { tv, screen } = await start();
  endHours(screen);
  for (const name of ['upload_1_1.mp4', 'upload_2_1.jpg']) await tv.device.files.delete(FOLDER + name);
  tv.films.troubles.set('upload_', 'broken');
  await tv.state.refreshMediasNow('test', true);
  const opening = vi.spyOn(tv.films, 'troubleOf');
  await tv.pass(4 * MINUTE);
  expect(opening.mock.calls.length).toBeLessThan(60);
  tv.films.troubles.clear();
  await tv.pass(2 * MINUTE);
  expect(tv.films.playing).not.toEqual([]);
});

test('what phones have sent belongs to the television, not to its account', async () => {
  const { tv, sent } = await start();
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  expect(sent()).toHaveLength(3);
});

test('a full disk takes from what phones have sent, the oldest first, and no more than it needs', async () => {
  const { tv, screen, sent } = await start();
  const { disk } = tv.device.files;
  disk.capacity = disk.usedSpace + 100 * 1024 ** 2 - 15_000;
  const [item] = screen.playlist;
  if (!item) throw new Error('No item');
  screen.playlist = [...screen.playlist, { ...item, id: 'new', url: `${item.url}?new` }];
  await tv.state.refreshMediasNow('test', true);
  await tv.pass(MINUTE);
  expect(sent()).toEqual(['upload_3_1.mp4']);
});
