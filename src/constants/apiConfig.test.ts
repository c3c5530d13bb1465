/*
 * Checks which server each build chooses and which builds refuse to load. The module under test
 * resolves and validates while it is imported, so each test first sets the channel, the variant or
 * a mocked host and only then imports it. Fresh modules before each test keep a cached result from
 * reaching the next one. Console output is collected in an array, since a refusal has to be
 * printed as well as thrown.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { API_HOSTS } from './hosts';

const consoleLines: string[] = [];

beforeEach(() => {
  // Without this a second import would return the module already evaluated, with the configuration
  // of the test before. The host mock is removed for the same reason.
  vi.resetModules();
  vi.doUnmock('./hosts');
  consoleLines.length = 0;
  vi.spyOn(console, 'log').mockImplementation((line: string) => void consoleLines.push(line));
  vi.spyOn(console, 'error').mockImplementation((line: string) => void consoleLines.push(line));
});

/**
 * The order is essential: channel and variant are set on the freshly imported platform before
 * apiConfig loads and reads them.
 */
async function startBuild(channel: string | null, variant: string | null = null) {
  const { current } = await import('../platform/current');
  current.updater.channel = channel;
  current.build.variant = variant;
  return { updater: current.updater, ...(await import('./apiConfig')) };
}

function buildWithProductionHost(host: string) {
  // The dashboard hosts can be empty, since loading doesn't read them; only getSignupUrl would.
  vi.doMock('./hosts', () => ({ API_HOSTS: { ...API_HOSTS, production: host }, DASHBOARD_HOSTS: {} }));
  return startBuild(null);
}

// The third row shows that the channel wins over the variant, the fourth that the variant decides
// without a channel, and the last that an unknown channel without a variant ends at production.
// Canary has its own API host but shares the production dashboard.
test.each([
  ['canary', 'development', 'canary-api.quenvaris.com', 'painel.quenvaris.com', 'info'],
  ['staging', null, 'api.quenvaris.com', 'painel.quenvaris.com', 'info'],
  ['development', 'production', 'dev-api.quenvaris.com', 'dev-painel.quenvaris.com', 'debug'],
  [null, 'development', 'dev-api.quenvaris.com', 'dev-painel.quenvaris.com', 'debug'],
  ['unheard-of', null, 'api.quenvaris.com', 'painel.quenvaris.com', 'info'],
])('channel %s and variant %s use %s', async (channel, variant, host, dashboard, minLevel) => {
  const { API_CONFIG, getSignupUrl } = await startBuild(channel, variant);
  const { getMinLogLevel } = await import('../services/logging/logPolicy');

  expect(API_CONFIG).toEqual({
    host,
    apiBaseUrl: `https://${host}`,
    wsUrl: `wss://${host}/ws`,
    environment: minLevel === 'info' ? 'production' : 'development',
  });
  expect(getSignupUrl()).toBe(`https://${dashboard}/cadastro`);
  expect(getMinLogLevel()).toBe(minLevel);
});

// One host for each kind of rule: a private range, a name in capitals, loopback, and 172.20, which
// lies within 172.16 to 172.31.
test.each(['192.168.0.10', 'LOCALHOST', '127.1.2.3', '172.20.1.1'])(
  'a build for %s does not start',
  async (host) => {
    const alert = `SECURITY ALERT: API Base URL aponta para host privado/loopback em produção: https://${host}`;
    await expect(buildWithProductionHost(host)).rejects.toThrow(alert);
    // Information lines come earlier, so only the last two count: the refusal prints first, then
    // the loader prints the caught error again.
    expect(consoleLines.slice(-2)).toEqual([
      `[QUENVARIS] [ERROR] [API_CONFIG] ${alert}`,
      `[QUENVARIS] [ERROR] [API_CONFIG] Falha na validação de produção: ${alert}`,
    ]);
  },
);

// Near misses: 172.32 is just past the private range, and 10.example.com begins like a private
// address but is a name.
test.each(['172.32.1.1', '10.example.com'])('a build for %s starts', async (host) => {
  expect((await buildWithProductionHost(host)).API_CONFIG.host).toBe(host);
});

test('a channel never runs against the server of another', async () => {
  const build = await startBuild('development');
  // The endpoints stay cached from the development channel, so the changed channel meets a
  // development API.
  build.updater.channel = 'production';
  expect(build.validateChannelApiConsistency).toThrow('CHANNEL-API MISMATCH FATAL: Canal "production"');

  // Production is resolved anew and passes. The switch to canary comes without a reset, so the
  // cached environment fits but the host doesn't, which reaches the second kind of refusal.
  build.resetApiConfigCache();
  expect(build.validateChannelApiConsistency).not.toThrow();
  build.updater.channel = 'canary';
  expect(build.validateChannelApiConsistency).toThrow(
    'HOST MISMATCH FATAL: Canal "canary" (canary) resolveu host "api.quenvaris.com" mas esperava "canary-api.quenvaris.com"',
  );
});
