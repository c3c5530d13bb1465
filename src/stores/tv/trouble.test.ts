import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { PAIRING_ROADS } from '../../../simulator/service/conditions';
import { connectInProcess } from '../../../simulator/service/inProcess';
import { Television } from './testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});

afterEach(() => {
  vi.useRealTimers();
});

/** Numbers in [0, 1) that are the same at every run. */
function dice(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}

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

const TROUBLES: Readonly<Record<string, Trouble>> = {
  removal: (tv) => tv.server.remove(tv.state.tvId),
  'removal by a close': (tv) => tv.server.close(4001, 'tv_deleted_by_owner'),
  'a lost network': (tv) => tv.loseNetwork(),
  'a returning network': (tv) => tv.findNetwork(),
  'a dropped connection': (tv) => tv.server.drop(),
  throttling: (tv) => (tv.server.conditions.throttleS = 30),
  'a failing server': (tv) => (tv.server.conditions.failWith = 502),
  'a portal in its place': (tv, roll) =>
    tv.device.server.answer(/^https:/, { status: roll() < 0.5 ? 200 : 403, body: '<html>401</html>' }),
  'a silent server': (tv) => (tv.server.conditions.reachability = 'silent'),
  'refused tokens': (tv) => (tv.server.conditions.refusesAccessTokens = true),
  'refused logins': (tv) => (tv.server.conditions.refusesRefreshTokens = true),
  'an expired token': (tv) => tv.server.expireAccessToken(tv.state.tvId),
  'a power cut': (tv) => tv.restart(),
  'a power cut while it writes': async (tv, roll) => {
    const work = tv.pass(MINUTE);
    await tv.device.losePower(Math.floor(roll() * 30), () => work, { halve: true });
    await work;
    await tv.restart();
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
    tv.server.conditions.pairingRoad = PAIRING_ROADS[Math.floor(roll() * 5)] ?? 'polling';
    tv.server.pair(tv.state.pairingCode);
  },
};

function recover(tv: Television): void {
  tv.server.recover();
  // Takes the place of a portal.
  connectInProcess(tv.device, tv.server);
}

test.each(Array.from({ length: 25 }, (_, seed) => seed + 1))(
  'whatever happens, the screen plays or shows a good code in the end (%i)',
  async (seed) => {
    const roll = dice(seed);
    const names = Object.keys(TROUBLES);
    const story: string[] = [];
    const tv = new Television();
    await tv.start();
    for (let step = 0; step < 25; step += 1) {
      const name = names[Math.floor(roll() * names.length)] ?? '';
      story.push(name);
      await TROUBLES[name]?.(tv, roll);
      await tv.pass(Math.floor(roll() ** 3 * 20 * MINUTE));
    }
    tv.findNetwork();
    recover(tv);
    await tv.pass(35 * MINUTE);

    const { authenticated, connected, pairingCode, codeGenerationError, _rawMedias } = tv.state;
    const isKnown = tv.server.connections(tv.state.tvId).some((each) => each.isAuthenticated);
    const isWell = authenticated
      ? isKnown && _rawMedias.length > 0
      : tv.showsGoodCode && codeGenerationError === null;
    const end = {
      authenticated,
      isKnown,
      connected,
      medias: _rawMedias.length,
      pairingCode,
      codeGenerationError,
    };
    expect(isWell, `${story.join(', ')}: ${JSON.stringify(end)}`).toBe(true);
  },
);
