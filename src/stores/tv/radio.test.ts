import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { isRadioAudio, radioUpdate } from '../../../simulator/service/radio/programmes';
import type { FilmTrouble } from './testing/ClockedVideoPlayers';
import { Television } from './testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const FILES = 'file:///data/documents/radio-audios';
const LISTEN_EVERY = 200;
const ON = { programme: 'morning', isOn: true, volume: 0.8 } as const;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 15) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  tv = new Television();
  tv.sounds.duration = 24;
  await tv.start();
  await tv.pair();
  tv.server.sendPlaylist(tv.state.tvId, { medias: numberedPlaylist(2) });
  send(ON);
  await tv.pass(20 * SECOND);
});

afterEach(() => void vi.useRealTimers());

const send = (order: Parameters<typeof radioUpdate>[0]) =>
  tv.server.send(tv.state.tvId, { type: 'radio_config_update', data: radioUpdate(order, Date.now()) });

/** Where each player stood when somebody last listened. */
const positions = new WeakMap<object, number>();

function isHeard(): boolean {
  const moving = [...tv.sounds.open].filter((player) => {
    const before = positions.get(player);
    positions.set(player, player.position);
    return player.heardVolume > 0 && player.position !== before;
  });
  return moving.length > 0;
}

/** Gives the longest silence, in milliseconds. */
async function listen(ms: number): Promise<number> {
  let longest = 0;
  let silence = 0;
  for (let passed = 0; passed < ms; passed += LISTEN_EVERY) {
    await tv.pass(LISTEN_EVERY);
    silence = isHeard() ? 0 : silence + LISTEN_EVERY;
    longest = Math.max(longest, silence);
  }
  return longest;
}

const radioFiles = () => tv.device.files.disk.list(FILES).map((name) => `${FILES}/${name}`);

interface Play {
  mediaId: string;
  status: string;
  endedAt: string;
}

/** The songs and spots of which the service has heard that they played since then, or didn't. */
const toldPlays = (since = 0, outcome = 'completed') =>
  tv.server.reports
    .of('/api/metrics/play/batch')
    .latest.flatMap(({ body }) => (body as { events: Play[] }).events)
    .filter(({ mediaId, status }) => status === outcome && isRadioAudio(mediaId))
    .filter(({ endedAt }) => Date.parse(endedAt) > since);

test('lost files, refused songs, a jumping clock and a programme that changes: the music goes on', async () => {
  expect(await listen(MINUTE)).toBe(0);
  const lose = (paths: readonly string[]) => paths.forEach((path) => tv.device.files.disk.delete(path));
  const strikes: (() => unknown)[] = [
    () => lose(radioFiles().filter((path) => !path.includes('manha-3'))),
    () => tv.sounds.troubles.set('manha-2', 'broken'),
    () => vi.setSystemTime(0),
    () => send({ ...ON, programme: 'afternoon' }),
    () => tv.sounds.troubles.set('tarde-1', 'broken'),
    () => vi.setSystemTime(Date.UTC(2031, 0, 1)),
    () => tv.loseNetwork(),
    () => lose(radioFiles().filter((path) => !path.includes('tarde-2'))),
  ];
  for (const strike of strikes) {
    strike();
    expect(await listen(30 * SECOND)).toBeLessThan(SECOND);
  }
}, 60_000);

test('plays on without a network after a while in which the television refused every sound', async () => {
  tv.loseNetwork();
  tv.sounds.troubles.set('radio-audios', 'broken');
  await tv.pass(5 * MINUTE);
  expect(isHeard()).toBe(false);
  tv.sounds.troubles.clear();
  await tv.pass(2 * MINUTE);
  expect(await listen(30 * SECOND)).toBe(0);
});

test('is silent as soon as it is switched off, and back with the same songs', async () => {
  send({ ...ON, isOn: false });
  await tv.pass(SECOND);
  expect(isHeard()).toBe(false);
  await tv.pass(MINUTE);
  expect(isHeard()).toBe(false);
  tv.server.conditions.radioTrouble = '404';
  send(ON);
  await tv.pass(3 * SECOND);
  expect(await listen(30 * SECOND)).toBe(0);
});

test('a song that stands still gives way to the next', async () => {
  for (const id of ['manha-1', 'manha-3']) tv.sounds.troubles.set(id, 'stuck');
  expect(await listen(3 * MINUTE)).toBeLessThan(20 * SECOND);
});

test.each<FilmTrouble>(['cut', 'stuck'])(
  'a song that is %s after a second isn’t told as played',
  async (trouble) => {
    tv.sounds.troubles.set('radio-audios', trouble);
    // What plays already ends well.
    await tv.pass(MINUTE);
    const since = Date.now();
    await tv.pass(30 * MINUTE);
    expect(toldPlays(since)).toEqual([]);
  },
);

test('rests while the television sleeps, and plays on when it wakes; the settings don’t silence it', async () => {
  await tv.device.intents.sendIntent('WIFI_SETTINGS');
  expect(await listen(2 * MINUTE)).toBe(0);
  tv.device.applicationState.change('active');

  tv.device.intents.refusesReturn = true;
  tv.device.applicationState.change('background');
  await tv.pass(MINUTE);
  expect(tv.sounds.open.size).toBe(0);
  const since = Date.now();
  tv.loseNetwork();
  await tv.pass(MINUTE);
  tv.findNetwork();
  await tv.pass(30 * MINUTE);
  expect([tv.sounds.open.size, toldPlays(since)]).toEqual([0, []]);
  tv.device.applicationState.change('active');
  await tv.pass(5 * SECOND);
  expect(await listen(30 * SECOND)).toBe(0);
});

test('fades out for a restart, and plays on when that doesn’t come', async () => {
  const resting = tv.state.prepareForReload();
  await tv.pass(SECOND);
  expect(tv.sounds.open.size).toBe(0);
  await tv.pass(10 * SECOND);
  await resting;
  const { resumeAfterShutdown } = await import('./start/prepareForReload');
  const { useTVStore } = await import('./tvStore');
  void resumeAfterShutdown(useTVStore);
  await tv.pass(5 * SECOND);
  expect(await listen(30 * SECOND)).toBe(0);
});

test('a removal silences it at once, and tells nothing of it to the next owner', async () => {
  tv.server.remove(tv.state.tvId);
  await tv.pass(SECOND);
  expect(tv.sounds.open.size).toBe(0);
  const told = toldPlays().length;
  await tv.pass(MINUTE);
  await tv.pair();
  await tv.pass(3 * MINUTE);
  expect(tv.device.files.disk.find(FILES)).toBeUndefined();
  expect(toldPlays()).toHaveLength(told);
  expect(tv.sounds.open.size).toBe(0);
});

test('plays for the next owner, whose programme counts as older, and is ahead of the login', async () => {
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  tv.server.pair(tv.state.pairingCode);
  tv.server.send(tv.state.tvId, {
    type: 'radio_config_update',
    data: { ...radioUpdate(ON, Date.now()), version: '0000000000000' },
  });
  await tv.pass(20 * SECOND);
  expect(await listen(30 * SECOND)).toBe(0);
});

test('begins with the first song that a weak line brings, and misses none of the others', async () => {
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  await tv.pair();
  await tv.pass(MINUTE);
  tv.server.conditions.radioTrouble = 'slow';
  const since = Date.now();
  send(ON);
  await tv.pass(13 * SECOND);
  expect(radioFiles().filter((path) => path.endsWith('.mp3'))).not.toHaveLength(5);
  expect(isHeard()).toBe(true);
  expect(await listen(MINUTE)).toBe(0);
  expect(radioFiles()).toHaveLength(5);
  expect(toldPlays(since, 'skipped')).toEqual([]);
});

test('plays on while other versions of all its songs are on their way', async () => {
  tv.server.conditions.radioTrouble = 'stall';
  const { audios = [], ...update } = radioUpdate(ON, Date.now());
  const data = { ...update, audios: audios.map((audio) => ({ ...audio, checksum: `new ${audio.id}` })) };
  tv.server.send(tv.state.tvId, { type: 'radio_config_update', data });
  expect(await listen(MINUTE)).toBe(0);
});

test('plays for another account that takes the screen over on the same connection', async () => {
  const { screen } = await import('../../services/screen');
  const { tvId, token } = tv.state;
  const connections = tv.server.connections().length;
  void screen.takePairing({ token: token ?? '', tvId, userId: 'another' }, 'test');
  await tv.pass(20 * SECOND);
  expect(tv.sounds.open.size).toBe(0);
  expect(tv.server.connections()).toHaveLength(connections);
  send(ON);
  await tv.pass(20 * SECOND);
  expect(await listen(30 * SECOND)).toBe(0);
});

test('plays offline after a start whose disk didn’t answer at first', async () => {
  tv.loseNetwork();
  const next = tv.device.restart();
  next.storage.fail('get');
  next.files.fail('readText');
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  await tv.restart();
  await tv.pass(MINUTE);
  expect(tv.sounds.open.size).toBe(0);
  next.storage.heal();
  next.files.heal();
  await tv.pass(MINUTE);
  expect(await listen(30 * SECOND)).toBe(0);
});

test('its owner can switch it off and on while it plays from the copy of a store that refuses', async () => {
  const next = tv.device.restart();
  next.storage.fail('get');
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  await tv.restart();
  await tv.pass(MINUTE);
  expect(await listen(MINUTE)).toBeLessThan(SECOND);
  send({ ...ON, isOn: false });
  await tv.pass(5 * SECOND);
  expect(await listen(MINUTE)).toBe(MINUTE);
  send(ON);
  await tv.pass(40 * SECOND);
  expect(await listen(MINUTE)).toBeLessThan(SECOND);
});

test('a television that has lost its key-value store plays the radio on, also without a network', async () => {
  tv.loseNetwork();
  tv.device.storage.entries.clear();
  await tv.restart();
  await tv.pass(MINUTE);
  expect(await listen(MINUTE)).toBeLessThan(SECOND);
});

test('who gets a removed screen hears nothing of its last radio, though its store was lost before', async () => {
  tv.device.storage.entries.clear();
  await tv.restart();
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  expect(tv.device.files.disk.list('file:///data/documents')).not.toContain('quenvaris-radio.json');
  await tv.pair();
  await tv.restart();
  expect(await listen(MINUTE)).toBe(MINUTE);
});

test('nor when its disk kept the copy beyond the removal', async () => {
  tv.device.files.fail('delete', { only: /radio/ });
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  await tv.restart();
  await tv.pair();
  expect(await listen(MINUTE)).toBe(MINUTE);
});
