import { createHash } from 'node:crypto';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { MEDIA_TROUBLES, PAIRING_ROADS } from '../../../simulator/service/conditions';
import { connectInProcess } from '../../../simulator/service/inProcess';
import type { FilmTrouble } from './testing/ClockedVideoPlayers';
import { dice } from './testing/dice';
import { oddPlaylist, seenOf } from './testing/oddPlaylists';
import { Television } from './testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

/** `SEEDS=500 FROM=100` tells five hundred other stories, at some seconds each. */
const SEEDS = Number(process.env['SEEDS'] ?? 6);
const FROM = Number(process.env['FROM'] ?? 1);

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});

afterEach(() => {
  vi.useRealTimers();
});

type Trouble = (tv: Television, roll: () => number) => unknown;

const ODD_FRAMES = [
  { type: 'tv_paired', data: { success: true } },
  { type: 'tv_code_authenticate', data: { success: false } },
  { type: 'pairing_expired', data: {} },
  { type: 'medias_updated', data: { medias: 'none' } },
  { type: 'token_expired', data: {} },
  { type: 'reauth_required', data: {} },
  { type: 'error', data: { error: 'out of order' } },
  { type: 'tv_register_response', data: null },
];

const FILM_TROUBLES: readonly FilmTrouble[] = ['broken', 'stuck', 'endless'];

const TROUBLES: Readonly<Record<string, Trouble>> = {
  removal: (tv) => tv.server.remove(tv.state.tvId),
  'removal by a close': (tv) => tv.server.close(4001, 'tv_deleted_by_owner', tv.state.tvId),
  'a lost network': (tv) => tv.loseNetwork(),
  'a returning network': (tv) => tv.findNetwork(),
  'a dropped connection': (tv) => tv.server.drop(),
  throttling: (tv) => (tv.server.conditions.throttleS = 30),
  'a failing server': (tv) => (tv.server.conditions.failWith = 502),
  'a server that says in a success that it fails': (tv) => (tv.server.conditions.failWith = 200),
  'a portal in its place': (tv, roll) =>
    tv.device.server.answer(/^https:/, { status: roll() < 0.5 ? 200 : 403, body: '<html>401</html>' }),
  'a silent server': (tv) => (tv.server.conditions.reachability = 'silent'),
  'a server that leaves newcomers waiting': (tv) => (tv.server.conditions.reachability = 'hang'),
  'a line that dies silently': (tv) => tv.loseLine(),
  'an address where nobody is': (tv) => (tv.device.server.deadAddresses = 1),
  'refused tokens': (tv) => (tv.server.conditions.refusesAccessTokens = true),
  'refused logins': (tv) => (tv.server.conditions.refusesRefreshTokens = true),
  'an expired token': (tv) => tv.server.expireAccessToken(tv.state.tvId),
  'a service that refuses everybody': (tv, roll) =>
    (tv.server.conditions.failWith = roll() < 0.5 ? 401 : 403),
  'media that don’t come': (tv, roll) => {
    tv.server.conditions.mediaTrouble = MEDIA_TROUBLES[Math.floor(roll() * MEDIA_TROUBLES.length)] ?? 'none';
  },
  'films that fail': (tv, roll) => {
    tv.films.troubles.set('.mp4', FILM_TROUBLES[Math.floor(roll() * FILM_TROUBLES.length)] ?? 'broken');
  },
  'films that are well again': (tv) => tv.films.troubles.clear(),
  'another playlist': (tv, roll) => {
    const medias = oddPlaylist(roll, tv.server.now(), tv.films.duration);
    tv.server.sendPlaylist(tv.state.tvId, { medias });
  },
  'a power cut': (tv) => tv.restart(),
  'a power cut while it writes': async (tv, roll) => {
    const work = tv.pass(MINUTE);
    await tv.device.losePower(Math.floor(roll() * 30), () => work, { halve: true });
    await work;
    await tv.restart();
  },
  'a key-value store that can’t be opened': (tv) => {
    tv.device.storage.entries.clear();
    return tv.restart();
  },
  'a full disk': (tv) => tv.device.files.fillDisk(),
  'a clock that is set': (tv, roll) => {
    const jump = Math.round((roll() - 0.5) * 800) * 24 * HOUR;
    vi.setSystemTime(Date.now() + jump);
    tv.clockErrorMs += jump;
  },
  'an odd frame': (tv, roll) => {
    const frame = ODD_FRAMES[Math.floor(roll() * ODD_FRAMES.length)];
    if (frame) tv.server.send(tv.state.tvId, frame);
  },
  'a damaged record': (tv, roll) => {
    const keys = [...tv.device.storage.entries.keys()];
    const key = keys[Math.floor(roll() * keys.length)];
    if (key) tv.device.storage.entries.set(key, '{"half":');
  },
  'a recovered server': recover,
  'an owner': (tv, roll) => {
    tv.server.screens.firstPlaylist = oddPlaylist(roll, tv.server.now(), tv.films.duration);
    tv.server.conditions.pairingRoad = PAIRING_ROADS[Math.floor(roll() * 5)] ?? 'polling';
    tv.server.pair(tv.state.pairingCode);
  },
};

function recover(tv: Television): void {
  tv.server.recover();
  // Takes the place of a portal.
  connectInProcess(tv.device, tv.server);
}

interface Proof {
  mediaId: string;
  startedAt: string;
  endedAt: string;
}

/** What the service was told of a time, in the order in which it was on the screen. */
function proofsBetween(tv: Television, start: number, end: number) {
  return tv.server.reports
    .of('/api/metrics/play/batch')
    .latest.flatMap(({ body }) => (body as { events: Proof[] }).events)
    .map(({ mediaId, startedAt, endedAt }) => ({
      mediaId,
      start: Date.parse(startedAt),
      end: Date.parse(endedAt),
    }))
    .filter((proof) => proof.start >= start && proof.end <= end)
    .sort((a, b) => a.start - b.start);
}

const digestOf = (tv: Television, path: string) =>
  createHash('sha256')
    .update(tv.device.files.disk.find(path)?.bytes ?? '')
    .digest('hex');

/** Somebody stands before the screen for ten minutes, and compares it with the dashboard. Gives what is wrong. */
async function inspect(tv: Television): Promise<string[]> {
  const { tvId } = tv.state;
  const start = tv.server.now();
  const looks: { at: number; seen: string }[] = [];
  while (looks.length < 40) {
    await tv.pass(15 * SECOND);
    looks.push({ at: tv.server.now(), seen: tv.shown.map((path) => digestOf(tv, path)).join() });
  }
  // The last reports are on their way.
  await tv.pass(MINUTE);

  const served = tv.server.screens.find(tvId)?.playlist ?? [];
  const playlist = seenOf(served);
  const proofs = proofsBetween(tv, start, tv.server.now());
  const told = proofs.map(({ mediaId }) => mediaId);
  // Until the first file of a new playlist comes, the last one plays on.
  if (playlist.length === 0 && served.some(({ url }) => url.endsWith('nunca-enviado.jpg'))) return [];
  if (playlist.length === 0) return [...told, ...looks.flatMap(({ seen }) => seen || [])];
  const follows = (first: number) =>
    told.every((id, place) => id === playlist[(first + place) % playlist.length]?.id);
  const faults =
    told.length >= 8 && playlist.some((_, first) => follows(first)) ? [] : [`told ${told.join()}`];
  for (const [place, { mediaId, start, end }] of proofs.entries()) {
    const gap = (proofs[place + 1]?.start ?? end) - end;
    if (gap > 2 * SECOND) faults.push(`${gap} ms of nothing after ${mediaId}`);
    const digest = playlist.find(({ id }) => id === mediaId)?.['deliverySha256'];
    const isWrong = looks.some(
      // Around its ends it gives way to another.
      ({ at, seen }) => at > start + SECOND && at < end - SECOND && seen !== digest,
    );
    if (isWrong) faults.push(`something else was seen than ${mediaId}`);
  }
  return faults;
}

test.each(Array.from({ length: SEEDS }, (_, index) => FROM + index))(
  'whatever happens, the screen shows its playlist or a good code in the end (%i)',
  async (seed) => {
    const roll = dice(seed);
    const names = Object.keys(TROUBLES);
    const story: string[] = [];
    const tv = new Television();
    tv.throwDice(seed);
    await tv.start();
    await tv.pair();
    for (let step = 0; step < 25; step += 1) {
      const name = names[Math.floor(roll() * names.length)] ?? '';
      story.push(name);
      await TROUBLES[name]?.(tv, roll);
      // Most have an owner: there is more to lose.
      if (tv.showsGoodCode && roll() < 0.5) TROUBLES['an owner']?.(tv, roll);
      await tv.pass(Math.floor(roll() ** 3 * 20 * MINUTE));
    }
    tv.findNetwork();
    tv.device.files.heal();
    tv.films.troubles.clear();
    recover(tv);
    await tv.pass(HOUR);

    const isOwned = tv.server.screens.all().some(({ pairing }) => pairing !== null);
    const { authenticated, codeGenerationError } = tv.state;
    const showsGoodCode = tv.showsGoodCode && tv.text.includes(tv.state.pairingCode);
    const about = `${story.join(', ')}: ${tv.text}`;
    expect({ authenticated, codeGenerationError, showsGoodCode }, about).toEqual({
      authenticated: isOwned,
      codeGenerationError: null,
      showsGoodCode: !isOwned,
    });
    if (!isOwned) {
      expect(tv.films.open.size, about).toBe(0);
      await tv.pair();
      await tv.pass(5 * MINUTE);
    }
    expect(
      tv.server.connections(tv.state.tvId).map((each) => each.isAuthenticated),
      about,
    ).toEqual([true]);
    expect(await inspect(tv), about).toEqual([]);
    // The one that plays, and the next.
    expect(tv.films.open.size, about).toBeLessThanOrEqual(2);
  },
);
