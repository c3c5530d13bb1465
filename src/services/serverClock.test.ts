import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../lib/sleep';
import { createMemoryDevice } from '../platform/memory';
import { HttpService } from './http/httpService';
import { ServerClock } from './serverClock';
import { SettingsApi } from './serverClock/settingsApi';

const NOON = Date.UTC(2026, 0, 5, 12);
const HOUR = 3_600_000;

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

function start(device = createMemoryDevice()) {
  const answer = vi.fn(() => ({
    body: { serverTimeUtc: new Date(NOON).toISOString(), timestamp: NOON, timezone: 'UTC' },
  }));
  device.server.answer(/server\/time/, answer);
  const api = new SettingsApi(new HttpService(device.http));
  return { device, answer, api, clock: new ServerClock(api, device.storage) };
}

test('a television that wakes in 1970 has the time of the server, now and at its next start', async () => {
  const { device, clock } = start();
  const jumped = vi.fn();
  clock.onJump(jumped);
  expect(clock.now()).toBe(0);
  await clock.fetchServerTime();
  expect(clock.now()).toBe(NOON);
  expect(jumped).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(clock.now()).toBe(NOON + HOUR);

  vi.setSystemTime(1000);
  const next = start(device.restart()).clock;
  await vi.advanceTimersByTimeAsync(0);
  expect(next.now()).toBe(NOON + 1000);
  await vi.advanceTimersByTimeAsync(3 * HOUR);
  expect(next.now()).toBe(NOON + 1000 + 3 * HOUR);
});

test.each([
  ['three hours fast, as before', 3 * HOUR, 4 * HOUR, HOUR],
  ['three hours slow, as before', -3 * HOUR, -2 * HOUR, HOUR],
  ['right, after it was fast', 3 * HOUR, HOUR, HOUR],
  ['right, after it was in 1970', -NOON, HOUR, HOUR],
])('without a network, a television whose date is %s plays by the right time', async (_, was, is, now) => {
  vi.setSystemTime(NOON + was);
  const { device, clock } = start();
  await clock.fetchServerTime();
  vi.setSystemTime(NOON + is);
  const next = start(device.restart()).clock;
  await next.loaded;
  expect(next.now()).toBe(NOON + now);
});

test('a date that is set back shifts no schedule, and one that jumped has the server asked again', async () => {
  const { clock, answer } = start();
  vi.setSystemTime(NOON);
  await clock.fetchServerTime();
  vi.setSystemTime(0);
  expect(clock.now()).toBe(NOON);
  clock.ensureSync();
  await vi.advanceTimersByTimeAsync(0);
  expect(answer).toHaveBeenCalledTimes(2);
  clock.ensureSync();
  expect(answer).toHaveBeenCalledTimes(2);
});

test('a slow answer leaves a good time as it is, also that of the run before, and corrects a wrong one', async () => {
  vi.setSystemTime(NOON + HOUR);
  const { device, clock } = start();
  await clock.fetchServerTime();
  /** Made by the server at once, and eight seconds on its way. */
  const hearSlowly = async (listener: ServerClock, timestamp: number) => {
    const serverTimeUtc = new Date(timestamp).toISOString();
    const body = { serverTimeUtc, timestamp, timezone: 'UTC' };
    const api = { getServerTime: () => sleep(8_000).then(() => body) };
    Object.assign(listener, { api });
    await Promise.all([listener.fetchServerTime(), vi.advanceTimersByTimeAsync(8_000)]);
  };
  await vi.advanceTimersByTimeAsync(HOUR);
  await hearSlowly(clock, NOON + HOUR);
  expect(clock.now()).toBe(NOON + HOUR + 8_000);

  const next = start(device.restart()).clock;
  await next.loaded;
  await hearSlowly(next, NOON + HOUR + 8_000);
  expect(next.now()).toBe(NOON + HOUR + 16_000);

  await vi.advanceTimersByTimeAsync(HOUR);
  await hearSlowly(next, NOON + 4 * HOUR);
  expect(next.now()).toBe(NOON + 4 * HOUR + 4_000);
});

test('a day without a network costs few requests, and its end is noticed at the next connection', async () => {
  const { clock, answer, device } = start();
  device.server.isReachable = false;
  for (let minute = 0; minute < 24 * 60; minute += 1) {
    clock.ensureSync();
    await vi.advanceTimersByTimeAsync(60_000);
  }
  expect(device.server.requests.length).toBeLessThan(60);
  device.server.isReachable = true;
  await clock.fetchServerTime();
  expect(answer).toHaveBeenCalledOnce();
  expect(clock.now()).toBe(NOON);
});

test.each([
  ['in 1970 and is corrected', 0, NOON, NOON],
  ['ahead and is corrected', NOON + 9 * HOUR, NOON, NOON],
  ['in 1970 and goes on after a sleep', 0, HOUR, NOON + HOUR],
  ['ahead and goes on after a sleep', NOON + 9 * HOUR, NOON + 10 * HOUR, NOON + HOUR],
  ['right and goes on after a sleep', NOON, NOON + HOUR, NOON + HOUR],
])('a date that is %s gives the right time before the server is asked again', async (_, date, later, now) => {
  vi.setSystemTime(date);
  const { clock } = start();
  await clock.fetchServerTime();
  vi.setSystemTime(later);
  expect(clock.now()).toBe(now);
});

test.each([
  [{ timestamp: 1_000_000_000_000 }, 'timestamp: timestamp must be a valid Unix timestamp'],
  [{ timezone: '' }, 'timezone: timezone must be a non-empty string'],
  [{ timestamp: NOON * 1000 }, 'timestamp: timestamp must be the same time as serverTimeUtc'],
])('an answer with %j is refused, and the time stays', async (wrong, message) => {
  const { clock, answer, api } = start();
  answer.mockReturnValue({
    body: { serverTimeUtc: new Date(NOON).toISOString(), timestamp: NOON, timezone: 'UTC', ...wrong },
  });
  await expect(api.getServerTime()).rejects.toThrow(`Invalid server time response: ${message}`);
  await clock.fetchServerTime();
  expect(clock.now()).toBe(0);
});

test('a server that doesn’t answer in time is told from one that can’t be reached', async () => {
  const { device, clock } = start();
  device.server.hang(/server\/time/);
  void clock.fetchServerTime();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(clock.status.error).toBe('Server time request timeout');
  device.server.isReachable = false;
  await clock.fetchServerTime();
  expect(clock.status.error).toBe('Network request failed');
});

test('who watches the clock hears that the television’s own is wrong, and keeps the answer through an outage', async () => {
  const { device, clock } = start();
  await clock.fetchServerTime();
  expect(clock.status).toMatchObject({ serverTime: { timestamp: NOON }, driftWarning: true, error: null });
  device.server.isReachable = false;
  await vi.advanceTimersByTimeAsync(HOUR);
  await clock.fetchServerTime();
  expect(clock.status).toMatchObject({ serverTime: { timestamp: NOON }, isLoading: false });
  expect(clock.status.error).toBeTruthy();
  clock.reset();
  expect(clock.status).toMatchObject({ serverTime: null, driftWarning: false, error: null });
});
