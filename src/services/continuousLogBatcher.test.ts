import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../platform/memory';
import { dice } from '../stores/tv/testing/dice';
import { ContinuousLogBatcher } from './continuousLogBatcher';
import { HttpError } from './http/HttpError';
import { LogBufferService, type LogEntry } from './logBuffer';
import { LogEndpoint } from './telemetry/logs/LogEndpoint';

const START = Date.parse('2026-03-01T12:00:00.000Z');

interface Body {
  logs: LogEntry[];
  logs_dropped_count: number;
}

let device: MemoryDevice;
let buffer: LogBufferService;
let owner: { token: string | null };
let tvId: string | null;
let requests: { path: string; body: Body; options: unknown; at: number }[];
let reply: (body: Body) => unknown;

const http = {
  postJson: async (path: string, body: unknown, options: unknown) => {
    requests.push({ path, body: body as Body, options, at: Date.now() - START });
    return reply(body as Body);
  },
};

beforeEach(() => {
  vi.useFakeTimers({ now: START });
  device = createMemoryDevice();
  buffer = new LogBufferService();
  owner = { token: 'bearer' };
  tvId = 'tv-1';
  requests = [];
  reply = accept;
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const accept = () => ({ success: true });
const offline = () => {
  throw new Error('network request failed');
};

async function start(): Promise<ContinuousLogBatcher> {
  const ids = { getTvId: async () => tvId };
  const binds = { getOrCreateDeviceBind: async () => 'bind' };
  const batcher = new ContinuousLogBatcher(buffer, new LogEndpoint(owner, http, ids, binds), device.storage);
  await batcher.start();
  return batcher;
}

function write(message: string, { level = 'info', tag = 'RADIO' }: Partial<LogEntry> = {}): void {
  buffer.addLog({ timestamp: new Date().toISOString(), level, tag, message, data: {} });
}
const writeMany = (count: number) => {
  for (let i = 0; i < count; i += 1) write(`line ${i}`);
};
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const sizes = () => requests.map(({ body }) => body.logs.length);
/** Between the requests, without the random share that keeps many screens apart. */
const pauses = () =>
  requests.slice(1).map(({ at }, i) => Math.floor((at - (requests[i]?.at ?? 0)) / 250) * 250);
const messages = () => requests.flatMap(({ body }) => body.logs.map(({ message }) => message));

test('lines go out after a while, a full batch at once, and those about the upload never', async () => {
  await start();
  write('hello');
  write('about the upload', { tag: 'LOG-UPLOAD' });
  await pass(14_999);
  expect(requests).toEqual([]);
  await pass(1);
  expect(requests).toMatchObject([
    {
      path: '/api/metrics/tv/logs/batch',
      body: { logs: [{ message: 'hello', level: 'info', tag: 'RADIO' }], logs_dropped_count: 0 },
      options: undefined,
    },
  ]);
  writeMany(50);
  await pass(0);
  expect(sizes()).toEqual([1, 50]);
});

test('a screen without a login sends under its name, and without a name waits until it has one', async () => {
  owner.token = null;
  tvId = null;
  await start();
  write('hello');
  await pass(60_000);
  expect(requests).toEqual([]);
  tvId = 'tv-1';
  await pass(60_000);
  expect(requests).toHaveLength(1);
  expect(requests[0]).toMatchObject({
    path: '/api/metrics/tv/unpaired/logs/batch',
    body: { tv_id: 'tv-1', device_bind: 'bind', logs: [{ message: 'hello' }] },
    options: { isAnonymous: true },
  });
});

test.each([
  ['without a network', offline],
  ['when the server limits the rate', () => ({ success: false })],
])('%s, the pauses grow however many lines come, and none is lost', async (_, answer) => {
  reply = answer;
  const batcher = await start();
  writeMany(60);
  for (let second = 0; second < 200; second += 1) {
    write(`second ${second}`, { level: 'error' });
    await pass(1000);
  }
  expect(pauses().slice(0, 6)).toEqual([500, 1000, 2000, 4000, 8000, 16_000]);
  expect(Math.min(...pauses().slice(6))).toBeGreaterThanOrEqual(30_000);

  reply = accept;
  requests = [];
  await pass(300_000);
  expect(messages()).toHaveLength(260);
  expect(batcher.droppedCount).toBe(0);
});

test('a backlog leaves at one batch in about ten seconds, also while new lines come', async () => {
  reply = offline;
  await start();
  writeMany(400);
  await pass(10_000);
  reply = accept;
  requests = [];
  for (let i = 0; i < 200; i += 1) {
    write(`new ${i}`);
    await pass(1000);
  }
  const whileMuchWaits = pauses().slice(0, 7);
  expect(Math.min(...whileMuchWaits)).toBeGreaterThanOrEqual(5000);
  expect(Math.max(...whileMuchWaits)).toBeLessThan(15_000);
  expect(Math.max(...sizes())).toBe(50);
  expect(messages().slice(0, 400)).toEqual(Array.from({ length: 400 }, (_, i) => `line ${i}`));
});

test.each([422, 500])(
  'of many lines only the one that always gets a %d is lost, and counted',
  async (status) => {
    reply = ({ logs }) => {
      if (logs.some(({ message }) => message === 'line 17')) throw new HttpError(status, 'Error', '{}');
      return { success: true };
    };
    const batcher = await start();
    writeMany(50);
    await pass(600_000);
    const taken = requests.filter(({ body }) => body.logs.every(({ message }) => message !== 'line 17'));
    expect(taken.flatMap(({ body }) => body.logs)).toHaveLength(49);
    expect(batcher.droppedCount).toBe(1);
  },
);

test('several lines that always get a 500 hold up no other, also where few are written', async () => {
  const isFaulty = (message: string) => /line (7|8|30)$/.test(message);
  const taken = new Set<string>();
  reply = ({ logs }) => {
    if (logs.some(({ message }) => isFaulty(message))) throw new HttpError(500, 'Error', '{}');
    for (const { message } of logs) taken.add(message);
    return { success: true };
  };
  const batcher = await start();
  for (let i = 0; i < 200; i += 1) {
    write(`line ${i}`);
    await pass(60_000);
  }
  expect(taken.size).toBeGreaterThan(195);
  expect(batcher.droppedCount).toBe(3);
});

test('a server that fails over most requests, whatever they hold, gets each line, and none twice', async () => {
  const roll = dice(1);
  const taken: string[] = [];
  reply = ({ logs }) => {
    if (roll() < 0.7) throw new HttpError(500, 'Internal Server Error', '{}');
    taken.push(...logs.map(({ message }) => message));
    return { success: true };
  };
  const batcher = await start();
  for (let i = 0; i < 2000; i += 1) {
    write(`line ${i}`);
    await pass(10_000);
  }
  expect(batcher.droppedCount).toBe(0);
  expect(taken).toHaveLength(new Set(taken).size);
});

test('a day offline with a busy log stays within its bounds and keeps what matters, and the count is right', async () => {
  reply = offline;
  const batcher = await start();
  const writes = vi.spyOn(device.storage, 'setMany');
  for (let minute = 0; minute < 1440; minute += 1) {
    writeMany(9);
    write(`important ${minute}`, { level: 'error' });
    await pass(60_000);
  }
  expect(batcher.droppedCount).toBe(4400);
  const written = writes.mock.calls.flatMap(([texts]) => [...texts.values()]).join('').length;
  expect(written).toBeLessThan(50_000_000);

  await batcher.destroy();
  await pass(0);
  device = device.restart();
  reply = accept;
  requests = [];
  await start();
  await pass(3_600_000);
  expect(messages()).toHaveLength(10_000);
  expect(messages().filter((message) => message.startsWith('important'))).toHaveLength(1440);
  expect(requests.at(-1)?.body.logs_dropped_count).toBe(4400);
});

test('what repeats all through an outage does not push out what was said once', async () => {
  reply = offline;
  await start();
  write('the reason', { level: 'warn' });
  for (let i = 0; i < 10_100; i += 1) write('connection failed', { level: 'error' });
  await pass(60_000);
  reply = accept;
  requests = [];
  await pass(60_000);
  expect(messages().slice(0, 2)).toEqual(['the reason', 'connection failed']);
});

test('an error is on the disk at once, however long the outage; the others, and what repeats, soon after', async () => {
  reply = offline;
  await start();
  writeMany(200);
  await pass(60_000);
  const writes = vi.spyOn(device.storage, 'setMany');
  write('at once', { level: 'error' });
  await pass(0);
  expect(writes).toHaveBeenCalledTimes(1);
  write('soon', { level: 'warn' });
  write('at once', { level: 'error' });
  await pass(1999);
  expect(writes).toHaveBeenCalledTimes(1);
  await pass(1);
  expect(writes).toHaveBeenCalledTimes(2);
});

test('lines survive a restart of the logic, and lost ones are declared when there are no others', async () => {
  const first = await start();
  write('before the restart');
  await pass(0);
  await first.destroy();
  await pass(0);
  write('nobody listens');
  device = device.restart();
  const second = await start();
  await pass(15_000);
  expect(messages()).toEqual(['before the restart']);

  reply = () => {
    throw new HttpError(422, 'Unprocessable', '{}');
  };
  write('refused');
  await pass(120_000);
  expect(second.droppedCount).toBe(1);
  reply = accept;
  requests = [];
  await second.start();
  await second.start();
  await pass(60_000);
  expect(requests.map(({ body }) => body)).toEqual([{ logs: [], logs_dropped_count: 1 }]);
});
