/*
 * Runs the logger from getLogger on and checks what reaches the console and the buffer. Modules
 * are thrown away before each test and imported again by start(), because the loggers, the boot
 * mark and the session live in module variables and would leak from one test into the next. The
 * console is replaced by one array per channel, and the clock is faked, so that time passes
 * without waiting. The throttle is also driven directly, with a clock of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { KeyValueStore } from '../../platform';
import { createMemoryDevice } from '../../platform/memory';
import { LogThrottle } from './LogThrottle';

let printed: Record<'log' | 'warn' | 'error', string[]>;

beforeEach(() => {
  vi.resetModules();
  vi.useFakeTimers({ now: new Date('2025-03-01T12:00:00Z') });
  printed = { log: [], warn: [], error: [] };
  for (const channel of ['log', 'warn', 'error'] as const) {
    // Keeps the first argument alone, so a context counts as printed only if it is part of the
    // line's text.
    vi.spyOn(console, channel).mockImplementation((line: string) => void printed[channel].push(line));
  }
});

afterEach(() => {
  vi.useRealTimers();
});

/** The player's logic as after a start, with what it has logged since. */
async function start() {
  const { getLogger } = await import('./getLogger');
  const { LogBufferService } = await import('../logBuffer');
  const context = await import('./logContext');
  printed.log = [];
  return { getLogger, context, buffered: () => LogBufferService.getInstance().getRecentLogs() };
}

test('a repeated line is printed once per window and counted when it has closed, whatever the date says', async () => {
  const { getLogger, buffered } = await start();
  const log = getLogger('web-socket');
  for (let i = 0; i < 5; i += 1) log.info('Conectando');
  log.info('Uma vez só');
  for (let i = 0; i < 3; i += 1) log.warn('Sem resposta');
  // Longer than the throttle's default window of 10,000 ms. The throttle has no timer of its own:
  // a window closes only when it is called again.
  vi.advanceTimersByTime(12_000);
  // The date jumps back to 1970 while the summary must still say 12s, so the window can't be
  // measured by the date.
  vi.setSystemTime(0);
  log.debug('Abaixo do nível mínimo de produção');
  getLogger('http').info('Depois');

  expect(printed.log).toEqual([
    '[QUENVARIS] [INFO] [WEB-SOCKET] Conectando',
    '[QUENVARIS] [INFO] [WEB-SOCKET] Uma vez só',
    '[QUENVARIS] [INFO] [WEB-SOCKET] Conectando (×5 em 12s)',
    '[QUENVARIS] [INFO] [HTTP] Depois',
  ]);
  expect(printed.warn).toHaveLength(3);
  // Seven are one 'Conectando', one 'Uma vez só', three warnings, the summary and 'Depois'; the
  // four repeats and the debug line don't get here.
  expect(buffered()).toHaveLength(7);
});

test('a throttle can be asked for all that it keeps back, and emptied', () => {
  let now = 0;
  const throttle = new LogThrottle(5000, { now: () => now });
  for (const key of ['a', 'b', 'a', 'a']) throttle.record(key);
  now = 2000;
  expect(throttle.flushAll()).toEqual([{ key: 'a', suppressed: 2, windowMs: 2000 }]);
  expect(throttle.record('a')).toEqual({ emit: true, flushes: [] });
  throttle.record('a');
  // Forgets the window opened at 2000 along with its one kept-back line. Without this, the call at
  // 9000 would close that window and return a flush with suppressed 1 and windowMs 7000.
  throttle.reset();
  now = 9000;
  expect(throttle.record('a')).toEqual({ emit: true, flushes: [] });
});

test('sensitive fields are masked on the console and in the buffer', async () => {
  const { getLogger, buffered } = await start();
  const context: Record<string, unknown> = {
    accessToken: 'abcdefghij',
    token: 'abcde',
    hasToken: true,
    auth: { a: 1 },
    count: 2,
  };
  context['itself'] = context;
  getLogger('auth').error('Falhou', context);

  // Strings over six characters keep three at each end, shorter ones nothing. Values that aren't
  // strings become '[PROTECTED]' by their field's name alone, even a boolean.
  const masked = {
    accessToken: 'abc...hij',
    token: '***',
    hasToken: '[PROTECTED]',
    auth: '[PROTECTED]',
    count: 2,
    itself: '[Circular]',
  };
  expect(printed.error).toEqual([`[QUENVARIS] [ERROR] [AUTH] Falhou ${JSON.stringify(masked)}`]);
  expect(buffered()).toEqual([
    {
      id: expect.stringMatching(/^\d+-\w+$/) as string,
      timestamp: '2025-03-01T12:00:00.000Z',
      level: 'error',
      tag: 'AUTH',
      message: 'Falhou',
      data: { ...masked, _boot: expect.any(String) as string, _session: expect.any(String) as string },
    },
  ]);
});

test('nothing by which the server knows the screen is in a line, not even in the error that quotes it', async () => {
  const { getLogger, buffered } = await start();
  const marks = { device_bind: 'b1nd-of-it', platform_id: 'andr0id-id', refreshToken: 'r3fresh-it' };
  const error = `HTTP 422 - ${JSON.stringify({ detail: [{ input: marks }] })}`;
  getLogger('http').error(`Falhou: ${error}`, { error, deviceInfo: { model: 'X1', ...marks }, ...marks });
  getLogger('http').warn('Falhou', error);
  const lines = JSON.stringify([printed, buffered()]);
  // These are pieces from the middle of the three values. Masking may leave the ends, as in
  // 'b1n...-it', so a search for whole values would miss a partial leak.
  expect(lines).not.toMatch(/d-of-|0id-|esh-/);
  expect(lines).toContain('X1');
});

test('a line with a context is cut to what the console takes, one without is not', async () => {
  const { getLogger, buffered } = await start();
  const log = getLogger('http');
  const big = {
    note: 'x'.repeat(10_000),
    list: [1, 2, 3, 4, 5, 6, 7],
    deep: { a: { b: { c: 1 } } },
    end: null,
  };
  log.warn('Resposta\nenorme', big);
  log.warn('m'.repeat(3100), big);
  log.warn('m'.repeat(3100));

  const outline =
    `{"note":"${'x'.repeat(80)}…(len=10000)","list":[1,2,3,4,5…(+2)],` +
    '"deep":{"a":{"b":"[Object depth limit]"}},"end":null}';
  expect(printed.warn[0]).toBe(`[QUENVARIS] [WARN] [HTTP] Resposta enorme ${outline}`);
  expect(printed.warn[1]).toMatch(/^.{2985} …\[truncated\]$/);
  expect(printed.warn[2]).toMatch(/m{3100}$/);
  expect(buffered()[0]?.data).toMatchObject(big);
});

test('no context can make a line fail', async () => {
  const { getLogger, buffered } = await start();
  const log = getLogger('http');
  // Not a cycle, yet its second place prints '[Circular]', because safeSerialize remembers every
  // object it has met.
  const shared = { a: 1 };
  log.warn('', { first: shared, second: shared, call: () => 1, at: new Date(0) });
  log.warn('', 'só texto');
  log.warn('', { size: 1n });
  log.warn('', {
    // Throws as soon as the fields are read, which Object.entries in sanitizeData does before any
    // serializing.
    get broken() {
      throw new Error('ilegível');
    },
  });

  expect(printed.warn.map((line) => line.replace(/^.*\[HTTP\] {2}/, ''))).toEqual([
    '{"first":{"a":1},"second":"[Circular]","call":"[Function call]","at":"1970-01-01T00:00:00.000Z"}',
    '"só texto"',
    expect.stringMatching(/^{"_serializationError":".+"}$/),
    '{"_serializationError":"ilegível"}',
  ]);
  expect(buffered()[1]?.data).toMatchObject({ value: 'só texto' });
});

test('the log session outlives a start, the boot does not', async () => {
  const { storage } = createMemoryDevice();
  const boot = async (store: KeyValueStore) => {
    const { getLogger, context, buffered } = await start();
    getLogger('boot').info('Cedo');
    // The buffer is read after initLogContext has finished, yet the early line must still have the
    // marks it was written with.
    return { ids: await context.initLogContext(store), early: buffered()[0]?.data };
  };
  const first = await boot(storage);
  expect(first.early).toEqual({ _boot: first.ids.bootId, _session: first.ids.bootId });
  expect(first.ids.sessionId).toMatch(/^s_[0-9a-z]+-[0-9a-z]{1,8}$/);

  vi.resetModules();
  const second = await boot(storage);
  expect(second.ids.sessionId).toBe(first.ids.sessionId);
  // The faked date stands still, so the two differ by their random part alone.
  expect(second.ids.bootId).not.toBe(first.ids.bootId);

  const { resetLogSession, getLogContext } = await import('./logContext');
  await resetLogSession(storage);
  expect(getLogContext().bootId).toBe(second.ids.bootId);
  expect(getLogContext().sessionId).not.toBe(first.ids.sessionId);
  vi.resetModules();
  // getLogContext still belongs to the former module instance, so equal ids show that the new
  // session went through the store.
  expect((await boot(storage)).ids.sessionId).toBe(getLogContext().sessionId);

  storage.fail('get');
  vi.resetModules();
  const { ids } = await boot(storage);
  expect(ids.sessionId).toBe(ids.bootId);
});
