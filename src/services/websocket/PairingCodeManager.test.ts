import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { PairingCodeManager } from './PairingCodeManager';
import { linkedScreen } from './testing/linkedScreen';

const TIMEOUT = 'Timeout na geração de código';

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
  const onCodeRegenerated = vi.fn();
  const manager = new PairingCodeManager(link, screen, timers, onCodeRegenerated);
  const reply = (code: string) =>
    manager.handlePairingCodeResponse({ type: 'TV_REGISTER_RESPONSE', data: { success: true, code } });
  const obtain = async (code: string) => {
    const obtained = manager.ensurePairingCodeGeneration();
    await vi.advanceTimersByTimeAsync(1000);
    reply(code);
    return obtained;
  };
  return { manager, screen, link, sent, onCodeRegenerated, timers, reply, obtain };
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

test('asks for a code and has a new one before it expires', async () => {
  const { manager, sent, onCodeRegenerated, reply, obtain } = setUp();
  expect(await obtain('111111')).toBe('111111');
  expect(sent).toMatchObject([
    {
      type: 'tv_code_register',
      data: { tvId: 'tv-1', device_info: { platform: 'tv', features: {}, storage: {} } },
    },
  ]);

  await vi.advanceTimersByTimeAsync(270_000 + 1000);
  expect(sent).toHaveLength(2);
  reply('222222');
  await vi.advanceTimersByTimeAsync(0);
  expect(onCodeRegenerated.mock.calls).toEqual([['222222']]);
  expect(manager.getCurrentPairingCode()).toBe('222222');
});

test('hands out the same code for exactly five minutes, unless it was used', async () => {
  const { manager, sent, timers, obtain } = setUp();
  await obtain('111111');
  manager.stopCodeRefresh();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await manager.ensurePairingCodeGeneration()).toBe('111111');
  expect(timers.isActive('codeRefresh')).toBe(true);

  manager.markPairingCodeAsUsed();
  const caller = listen(manager.ensurePairingCodeGeneration());
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(2);
  expect(caller.heard).toBeNull();

  manager.handlePairingCodeReceived('222222');
  expect(manager.getPairingCodeState()).toMatchObject({ code: '222222', usedForAuth: false });
  manager.stopCodeRefresh();
  await vi.advanceTimersByTimeAsync(300_001);
  expect(manager.getCurrentPairingCode()).toBeNull();
});

describe('when the server is silent', () => {
  test('retries once by itself, and takes a reply that comes after the limit', async () => {
    const { manager, sent, reply } = setUp();
    const caller = listen(manager.ensurePairingCodeGeneration());
    await vi.advanceTimersByTimeAsync(15_000);
    expect(caller.heard).toBe(TIMEOUT);

    reply('111111');
    expect(manager.getCurrentPairingCode()).toBe('111111');
    manager.invalidatePairingCode();

    listen(manager.ensurePairingCodeGeneration());
    await vi.advanceTimersByTimeAsync(15_000 + 4000 + 1000);
    expect(sent).toHaveLength(3);
    await vi.advanceTimersByTimeAsync(300_000);
    expect(sent).toHaveLength(3);
  });

  test('says how persistent the failure is', async () => {
    const { manager } = setUp();
    const texts: (string | null)[] = [];
    for (let attempt = 1; attempt <= 5; attempt++) {
      const caller = listen(manager.ensurePairingCodeGeneration());
      // Before the retry, which would count too. Forgetting the requests keeps them from failing again for their age.
      await vi.advanceTimersByTimeAsync(15_000);
      texts.push(caller.heard);
      manager.onManualDisconnect();
    }
    const persistent = `Falha persistente na geração de código: ${TIMEOUT}`;
    expect(texts).toEqual([
      TIMEOUT,
      persistent,
      persistent,
      persistent,
      `Falha após 5 tentativas: ${TIMEOUT}`,
    ]);
    expect(manager.getPairingCodeState().attempts).toBe(0);
  });
});

test('gives replies to the requests in their order, and the last code to whoever is left without', async () => {
  const { manager, reply } = setUp();
  const first = listen(manager.ensurePairingCodeGeneration());
  await vi.advanceTimersByTimeAsync(100);
  const second = listen(manager.forceNewPairingCodeGeneration());
  await vi.advanceTimersByTimeAsync(1000);

  reply('111111');
  await vi.advanceTimersByTimeAsync(0);
  expect([first.heard, second.heard]).toEqual(['111111', null]);
  expect(manager.pendingCallbacksCount).toBe(1);
  await vi.advanceTimersByTimeAsync(3000);
  expect(second.heard).toBe('111111');
});

describe('without a connection', () => {
  test('makes one request for all who waited for it', async () => {
    const { manager, link, sent, reply } = setUp();
    link.isConnected = false;
    const callers = [1, 2, 3].map(() => listen(manager.ensurePairingCodeGeneration()));
    await vi.advanceTimersByTimeAsync(9000);
    link.isConnected = true;
    await vi.advanceTimersByTimeAsync(500 + 1000);
    expect(sent).toHaveLength(1);
    reply('111111');
    await vi.advanceTimersByTimeAsync(1000);
    expect(callers.map(({ heard }) => heard)).toEqual(['111111', '111111', '111111']);
  });

  test('refuses when none comes', async () => {
    const { manager, link } = setUp();
    link.isConnected = false;
    const caller = listen(manager.ensurePairingCodeGeneration());
    await vi.advanceTimersByTimeAsync(9499);
    expect(caller.heard).toBeNull();
    await vi.advanceTimersByTimeAsync(1);
    expect(caller.heard).toBe('Timeout aguardando conexão WebSocket');
  });
});

type Setting = ReturnType<typeof setUp>;

const ENDINGS: Record<string, (setting: Setting) => void> = {
  'the owner disconnects': ({ manager, link, timers }) => {
    manager.onManualDisconnect();
    link.isConnected = false;
    timers.clearAll();
  },
  'the connection is lost': ({ manager, link }) => {
    link.isConnected = false;
    manager.onDisconnect();
  },
  'the screen is paired': ({ manager, screen }) => {
    manager.handlePairingCodeResponse({ type: 'tv_code_authenticate', data: { success: true } });
    screen.isAuthenticated = true;
  },
  'the code is invalidated': ({ manager }) => manager.invalidatePairingCode(),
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
    expect(vi.getTimerCount()).toBe(0);
  }
});

test('neither sends a request that has ended nor lets it fail again', async () => {
  const { manager, link, sent, reply } = setUp();
  listen(manager.ensurePairingCodeGeneration());
  reply('111111');
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toEqual([]);

  listen(manager.forceNewPairingCodeGeneration());
  link.isConnected = false;
  manager.onDisconnect();
  await vi.advanceTimersByTimeAsync(1000);
  expect(manager.getPairingCodeState().attempts).toBe(0);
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

test('asks for nothing while the screen is authenticated', async () => {
  const { manager, screen, sent, obtain } = setUp();
  await obtain('111111');
  manager.handlePairingCodeResponse({ type: 'tv_code_authenticate', data: { success: true } });
  expect(manager.getPairingCodeState()).toMatchObject({ code: '111111', usedForAuth: true });
  expect(vi.getTimerCount()).toBe(0);

  screen.isAuthenticated = true;
  await expect(manager.forceNewPairingCodeGeneration()).rejects.toThrow('TV já autenticada');
  expect(manager.getCurrentPairingCode()).toBe('111111');

  // Not even the retry of a request that was under way.
  screen.isAuthenticated = false;
  listen(manager.forceNewPairingCodeGeneration());
  await vi.advanceTimersByTimeAsync(14_000);
  screen.isAuthenticated = true;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sent).toHaveLength(2);

  // Nor a request that was still being prepared.
  screen.isAuthenticated = false;
  listen(manager.forceNewPairingCodeGeneration());
  screen.isAuthenticated = true;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sent).toHaveLength(2);
});

test('generates by itself once for each connection', async () => {
  const { manager, sent } = setUp();
  manager.autoGenerate();
  manager.onConnectionStable();
  manager.autoGenerate();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(1);

  manager.onDisconnect();
  manager.autoGenerate();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(2);
});
