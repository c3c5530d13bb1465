import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { PAIRING_ROADS } from '../../../../simulator/service/conditions';
import { createMemoryDevice } from '../../../platform/memory';
import { Television } from '../testing/Television';

const MINUTE = 60_000;
const YEAR = 365 * 24 * 60 * MINUTE;

let tv: Television;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
});

afterEach(() => {
  vi.useRealTimers();
});

test.each(PAIRING_ROADS.flatMap((road) => [0, YEAR].map((clockErrorMs) => ({ road, clockErrorMs }))))(
  'a screen whose clock is $clockErrorMs ms ahead is paired by "$road", plays, and stays so',
  async ({ road, clockErrorMs }) => {
    tv.clockErrorMs = clockErrorMs;
    tv.server.conditions.pairingRoad = road;
    await tv.start();
    await tv.pair();
    await tv.pass(20_000);
    expect(tv.state).toMatchObject({ authenticated: true, pairingCode: '', error: null });
    const { expiresAt } = tv.state;
    expect(expiresAt === null || Date.parse(expiresAt) > Date.now()).toBe(true);
    expect(tv.state.medias.length).toBeGreaterThan(0);
    vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
    await tv.restart();
    expect(tv.state).toMatchObject({ connected: true, authenticated: true });
  },
);

test('a code that is typed long after the start pairs the screen, also when the message about it is lost', async () => {
  tv.server.conditions.pairingRoad = 'polling';
  await tv.start();
  await tv.pass(21 * MINUTE);
  await tv.pair();
  await tv.pass(5 * MINUTE);
  expect(tv.state.authenticated).toBe(true);
});

test('a code that is typed while the screen is offline pairs it at its return', async () => {
  await tv.start();
  await tv.pass(10 * MINUTE);
  tv.loseNetwork();
  await tv.pair();
  await tv.pass(MINUTE);
  expect(tv.state.authenticated).toBe(false);
  tv.findNetwork();
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
});

test('a screen that is removed while its connection is away shows a good code, and no old error', async () => {
  await tv.start();
  await tv.pair();
  tv.state._handleWebSocketMessage({ type: 'tv_unpaired', data: {} });
  tv.loseNetwork();
  await tv.pass(12_000);
  tv.findNetwork();
  await tv.pass(2 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  expect(tv.state).toMatchObject({ error: null, codeGenerationError: null, isGeneratingCode: false });
});

test('a screen whose server gives no codes for a while shows one soon after', async () => {
  const noCodes = vi.spyOn(tv.server.screens, 'issueCode').mockReturnValue({ value: '', expiresAt: 0 });
  await tv.start();
  await tv.pass(10 * MINUTE);
  expect(tv.state).toMatchObject({ connected: true, pairingCode: '' });
  expect(tv.state.codeGenerationError).not.toBeNull();
  const connection = tv.server.connections()[0];

  noCodes.mockRestore();
  await tv.pass(2 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  expect(tv.state).toMatchObject({ tvState: 'waiting_pairing', codeGenerationError: null });
  expect(tv.server.connections()).toEqual([connection]);
});

test.each([
  ['pairing_code_updated', 'pairingCode'],
  ['tv_code_generated', 'code'],
  ['Success', 'authCode'],
])('a code that the server pushes by "%s" is the one that stays on the screen', async (type, field) => {
  await tv.start();
  const { tvId, pairingCode } = tv.state;
  const pushed = tv.server.screens.issueCode(tvId).value;
  tv.server.send(tvId, { type, data: { [field]: pushed } });
  await tv.pass(20_000);
  expect(pushed).not.toBe(pairingCode);
  expect(tv.state).toMatchObject({
    pairingCode: pushed,
    pairingCodeMetadata: { code: pushed, timeRemaining: 280, isExpired: false },
  });
});

test('a code that expires while the screen is offline gives way to a word about the network', async () => {
  await tv.start();
  tv.loseNetwork();
  await tv.pass(4 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  await tv.pass(2 * MINUTE);
  const offline = { pairingCode: '', codeGenerationError: 'Erro de rede: verifique sua conexão' };
  expect(tv.state).toMatchObject(offline);
  await tv.restart();
  expect(tv.state).toMatchObject(offline);
  tv.findNetwork();
  await tv.pass(2 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  expect(tv.state.codeGenerationError).toBeNull();
});

test.each([false, true])(
  'playlist, media and log of the last account don’t go on to the next (whose login was lost before: %s)',
  async (isLoginLost) => {
    await tv.start();
    await tv.pair();
    await tv.pass(MINUTE);
    const { tvId, medias } = tv.state;
    const traces = [medias[0]?.id ?? '?', 'Promoção da primeira dona'];
    if (isLoginLost) {
      vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
      Object.assign(tv.server.conditions, { refusesAccessTokens: true, refusesRefreshTokens: true });
      await tv.pass(10 * MINUTE);
    }
    tv.loseNetwork();
    const { getLogger } = await import('../../../services/logging/getLogger');
    getLogger('test').error('Promoção da primeira dona');
    await tv.pass(MINUTE);
    expect(tv.state.authenticated).toBe(!isLoginLost);
    expect(traces.filter((trace) => !tv.memory.includes(trace))).toEqual([]);

    const { screen } = await import('../../../services/screen');
    void screen.takePairing({ token: 'header.payload.signature', userId: 'second', tvId }, 'test');
    await tv.pass(MINUTE);
    expect(tv.state).toMatchObject({ authenticated: true, userId: 'second', medias: [], _rawMedias: [] });
    expect(traces.filter((trace) => tv.memory.includes(trace))).toEqual([]);
    const { mediaCacheService } = await import('../../../services/mediaCacheService');
    expect(await mediaCacheService.getCacheSize()).toBe(0);
  },
);

test('a person before a screen without a network finds the way to one, and needn’t wait for the next attempt', async () => {
  await tv.start();
  tv.loseNetwork();
  await tv.pass(30 * MINUTE);
  expect(tv.text).toContain('Configurar Wi-Fi');
  tv.findNetwork();
  await tv.press('Tentar Novamente');
  await tv.pass(2000);
  expect(tv.state.codeGenerationError).toBeNull();
  expect(tv.showsGoodCode).toBe(true);
});

test('a paired screen plays on whatever late words about its pairing it hears', async () => {
  await tv.start();
  await tv.pair();
  await tv.pass(5000);
  const { tvId, tvState, _rawMedias } = tv.state;
  const late = {
    tv_code_generated: { code: '123456' },
    tv_pairing_token: { pairingCode: '123456' },
    tv_code_authenticate: { success: false },
    tv_register_response: { success: false },
    pairing_expired: {},
    pairing_failed: {},
    pairing_cancelled: {},
  };
  for (const [type, data] of Object.entries(late)) tv.server.send(tvId, { type, data });
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ authenticated: true, pairingCode: '', error: null });
  expect(tv.state).toMatchObject({ tvState, _rawMedias });
});

test('without any id a pairing result leaves the screen as it is', async () => {
  await tv.start();
  const { pairingCode } = tv.state;
  const { screen } = await import('../../../services/screen');
  const { tvIdentityManager } = await import('../../../services/identity/tvIdentityManager');
  await tvIdentityManager.forceWipe('test');
  await screen.takePairing({ token: 'header.payload.signature', userId: 'owner', tvId: ' ' }, 'test');
  expect(tv.state).toMatchObject({ authenticated: false, pairingCode });
});

test('a screen whose disk takes nothing is paired all the same, and keeps its login over a reconnection', async () => {
  await tv.start();
  tv.device.storage.fail('set');
  tv.device.secureStorage.fail('set');
  tv.device.files.fillDisk();
  await tv.pair();
  const { token } = tv.state;
  tv.loseNetwork();
  await tv.pass(MINUTE);
  tv.findNetwork();
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, token });
});

test('a screen that has lost its memory is known to the server by its device, as soon as that can say so', async () => {
  await tv.start();
  await tv.pair();
  const { tvId } = tv.state;
  // But for the mark by which the server knows it again.
  const mark = tv.device.storage.entries.get('@quenvaris:device_bind') ?? '';
  tv.device = createMemoryDevice();
  tv.device.storage.entries.set('@quenvaris:device_bind', mark);
  tv.loseNetwork();
  await tv.restart();
  expect(tv.text).toContain('Como você quer usar este aplicativo?');
  // Nobody is there to answer.
  await tv.pass(5 * MINUTE);
  tv.server.conditions.failWith = 503;
  tv.findNetwork();
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ connected: true, authenticated: false });
  tv.server.recover();
  tv.server.drop();
  await tv.pass(MINUTE);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId });
  expect(tv.state._rawMedias).toHaveLength(5);
});
