import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { PairingCodeManager, type ShownPairingCode } from './PairingCodeManager';
import { linkedScreen } from './testing/linkedScreen';

const TIMEOUT = 'Timeout na geração de código';
const OFFLINE = 'Erro de rede: verifique sua conexão';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const { screen, link, sent, timers } = linkedScreen();
  screen.token = null;
  screen.isAuthenticated = false;
  screen.awaitsPairing = true;
  const polling = { ask: vi.fn(async () => 'not_yet' as const), ensureLayer2PollingActive: vi.fn() };
  const manager = new PairingCodeManager(link, screen, timers, polling);
  const views: ShownPairingCode[] = [];
  manager.onChange((shown) => views.push(shown));
  const reply = (code: string) =>
    manager.handlePairingCodeResponse({ type: 'TV_REGISTER_RESPONSE', data: { success: true, code } });
  const obtain = async (code: string) => {
    const obtained = manager.ensurePairingCodeGeneration();
    await vi.advanceTimersByTimeAsync(1000);
    reply(code);
    return obtained;
  };
  const loseConnection = () => {
    link.isConnected = false;
    manager.onDisconnect();
  };
  return { manager, screen, link, sent, timers, polling, views, reply, obtain, loseConnection };
}

/** What a caller has heard so far: a code, the text of a refusal, or nothing. */
function listen(promise: Promise<string>): { heard: string | null } {
  const caller: { heard: string | null } = { heard: null };
  promise.then(
    (code) => (caller.heard = code),
    (error: Error) => (caller.heard = error.message),
  );
  return caller;
}

test('asks for a code, and shows it until the next one is there, before it expires', async () => {
  const { sent, polling, views, reply, obtain } = setUp();
  expect(await obtain('111111')).toBe('111111');
  expect(sent).toMatchObject([
    {
      type: 'tv_code_register',
      data: { tvId: 'tv-1', device_info: { platform: 'tv', features: {}, storage: {} } },
    },
  ]);
  expect(views[0]).toMatchObject({ pairingCode: '', isGeneratingCode: true });
  views.length = 0;

  await vi.advanceTimersByTimeAsync(270_000);
  // The message about its pairing may have got lost.
  expect(polling.ask).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(2);
  reply('222222');
  await vi.advanceTimersByTimeAsync(0);
  expect([...new Set(views.map(({ pairingCode }) => pairingCode))]).toEqual(['111111', '222222']);
  expect(views.some(({ isGeneratingCode }) => isGeneratingCode)).toBe(false);
  expect(views.at(-1)?.pairingCodeMetadata).toMatchObject({ code: '222222', timeRemaining: 300 });
});

test('hands out the same code until it is used or replaced by the server', async () => {
  const { manager, screen, sent, views, obtain } = setUp();
  await obtain('111111');
  await vi.advanceTimersByTimeAsync(200_000);
  expect(await manager.ensurePairingCodeGeneration()).toBe('111111');
  manager.handlePairingCodeReceived('222222');
  expect(await manager.ensurePairingCodeGeneration()).toBe('222222');
  expect(sent).toHaveLength(1);

  screen.awaitsPairing = false;
  manager.markPairingCodeAsUsed();
  expect(views.at(-1)).toMatchObject({ pairingCode: '', pairingCodeMetadata: null });
  expect(vi.getTimerCount()).toBe(0);
  manager.handlePairingCodeReceived('333333');
  await expect(manager.ensurePairingCodeGeneration()).rejects.toThrow('TV já autenticada');
  await expect(manager.forceNewPairingCodeGeneration()).rejects.toThrow('TV já autenticada');

  screen.awaitsPairing = true;
  listen(manager.ensurePairingCodeGeneration());
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(2);
});

describe('when the server is silent', () => {
  test('it is asked again with growing pauses, and a late reply is taken', async () => {
    const { manager, sent, views, reply } = setUp();
    const caller = listen(manager.ensurePairingCodeGeneration());
    await vi.advanceTimersByTimeAsync(15_000);
    expect(caller.heard).toBe(TIMEOUT);
    expect(views.at(-1)?.codeGenerationError).toBe('Timeout: servidor não respondeu a tempo');
    await vi.advanceTimersByTimeAsync(4000 + 1000);
    expect(sent).toHaveLength(2);
    await vi.advanceTimersByTimeAsync(3_600_000);
    expect(sent.length).toBeGreaterThan(60);
    expect(sent.length).toBeLessThan(90);

    reply('111111');
    expect(manager.getCurrentPairingCode()).toBe('111111');
    expect(views.at(-1)).toMatchObject({ pairingCode: '111111', codeGenerationError: null });
  });

  test('only once, it doesn’t cost the screen each code that follows', async () => {
    const { manager, sent, reply } = setUp();
    listen(manager.ensurePairingCodeGeneration());
    await vi.advanceTimersByTimeAsync(15_000 + 4000 + 1000);
    expect(sent).toHaveLength(2);
    reply('111111');
    await vi.advanceTimersByTimeAsync(120_000);
    expect(sent).toHaveLength(2);
    expect(manager.getCurrentPairingCode()).toBe('111111');
  });

  test('for a while, the last of its late replies counts', async () => {
    const { manager, sent } = setUp();
    const reply = (code: string) =>
      manager.handlePairingCodeResponse({ type: 'tv_code_register_response', data: { success: true, code } });
    listen(manager.ensurePairingCodeGeneration());
    await vi.advanceTimersByTimeAsync(15_000 + 4000 + 1000);
    expect(sent).toHaveLength(2);
    reply('111111');
    reply('222222');
    expect(manager.getCurrentPairingCode()).toBe('222222');
  });

  test('a code that still pairs the screen stays', async () => {
    const { views, obtain } = setUp();
    await obtain('111111');
    await vi.advanceTimersByTimeAsync(290_000);
    expect(views.at(-1)).toMatchObject({ pairingCode: '111111', codeGenerationError: null });
    await vi.advanceTimersByTimeAsync(60_000);
    expect(views.at(-1)?.pairingCode).toBe('');
  });
});

describe('without a connection', () => {
  test('it makes one request for all who waited for it', async () => {
    const { manager, link, sent, reply } = setUp();
    link.isConnected = false;
    const callers = [1, 2, 3].map(() => listen(manager.ensurePairingCodeGeneration()));
    await vi.advanceTimersByTimeAsync(9000);
    link.isConnected = true;
    await vi.advanceTimersByTimeAsync(500 + 1000);
    expect(sent).toHaveLength(1);
    reply('111111');
    await vi.advanceTimersByTimeAsync(0);
    expect(callers.map(({ heard }) => heard)).toEqual(['111111', '111111', '111111']);
  });

  test('it refuses when none comes', async () => {
    const { manager, link, views } = setUp();
    link.isConnected = false;
    const caller = listen(manager.ensurePairingCodeGeneration());
    await vi.advanceTimersByTimeAsync(9499);
    expect(caller.heard).toBeNull();
    await vi.advanceTimersByTimeAsync(1);
    expect(caller.heard).toBe('Timeout aguardando conexão WebSocket');
    expect(views.at(-1)?.codeGenerationError).toBe(OFFLINE);
  });

  test('a code counts on by a clock that nobody can set, and gives way to a word about the network', async () => {
    const { link, views, obtain, loseConnection } = setUp();
    await obtain('111111');
    loseConnection();
    vi.setSystemTime(0);
    await vi.advanceTimersByTimeAsync(290_000);
    expect(views.at(-1)).toMatchObject({
      pairingCode: '111111',
      pairingCodeMetadata: { timeRemaining: 10, isExpired: false },
      codeGenerationError: null,
    });
    await vi.advanceTimersByTimeAsync(12_000);
    expect(views.at(-1)).toMatchObject({
      pairingCode: '',
      pairingCodeMetadata: null,
      codeGenerationError: OFFLINE,
    });
    expect(vi.getTimerCount()).toBe(0);

    // The server tells of a pairing on the connection that gave the code.
    link.isConnected = true;
    await obtain('222222');
    loseConnection();
    link.isConnected = true;
    expect(await obtain('333333')).toBe('333333');
  });
});

type Setting = ReturnType<typeof setUp>;

const ENDINGS: Record<string, (setting: Setting) => void> = {
  'the owner disconnects': ({ manager, link }) => {
    link.isConnected = false;
    manager.onManualDisconnect();
  },
  'the connection is lost': ({ loseConnection }) => loseConnection(),
  'the screen is paired': ({ manager, screen }) => {
    screen.awaitsPairing = false;
    manager.markPairingCodeAsUsed();
  },
};

test.each(Object.keys(ENDINGS))('leaves nobody waiting and no timer behind when %s', async (ending) => {
  for (const startsConnected of [true, false]) {
    const setting = setUp();
    setting.link.isConnected = startsConnected;
    const ask = () => listen(setting.manager.ensurePairingCodeGeneration());
    const callers = [ask(), ask()];
    await vi.advanceTimersByTimeAsync(700);
    callers.push(ask());

    ENDINGS[ending]?.(setting);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(callers.map(({ heard }) => heard)).not.toContain(null);
    expect(setting.manager.isGeneratingPairingCode()).toBe(false);
    expect(setting.sent).toEqual([]);
    expect(vi.getTimerCount()).toBe(0);
  }
});

test('a reply that the pairing has overtaken shows no code', async () => {
  const { manager, screen, sent, views, reply } = setUp();
  listen(manager.ensurePairingCodeGeneration());
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(1);
  screen.awaitsPairing = false;
  manager.markPairingCodeAsUsed();
  reply('111111');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(views.every(({ pairingCode }) => pairingCode === '')).toBe(true);
  expect(vi.getTimerCount()).toBe(0);
});

test('serves whoever asks again right after a disconnect', async () => {
  const { manager, link, sent } = setUp();
  link.isConnected = false;
  const before = listen(manager.ensurePairingCodeGeneration());
  manager.onManualDisconnect();
  const after = listen(manager.ensurePairingCodeGeneration());
  link.isConnected = true;
  await vi.advanceTimersByTimeAsync(500 + 1000);
  expect(before.heard).toBe('Desconectado durante geração de código');
  expect(after.heard).toBeNull();
  expect(sent).toHaveLength(1);
});

test('generates by itself once for each connection', async () => {
  const { manager, link, sent, loseConnection } = setUp();
  manager.autoGenerate();
  manager.autoGenerate();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(1);

  loseConnection();
  await vi.advanceTimersByTimeAsync(0);
  link.isConnected = true;
  manager.autoGenerate();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(2);
});
