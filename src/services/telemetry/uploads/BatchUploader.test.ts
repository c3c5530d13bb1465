import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../../platform/memory';
import { dice } from '../../../stores/tv/testing/dice';
import { HttpError } from '../../http/HttpError';
import { MetricsBatcher } from '../../metricsBatcher';
import { HealthEventBatcher } from '../healthEventBatcher';

const START = Date.parse('2026-03-01T12:00:00.000Z');
const DAY_MS = 86_400_000;

let device: MemoryDevice;
let owner: { token: string | null };
let requests: { path: string; events: unknown[]; at: number }[];
let reply: () => unknown;

const http = {
  postJson: async (path: string, body: unknown) => {
    const { events } = body as { events: unknown[] };
    requests.push({ path, events, at: Date.now() - START });
    return reply();
  },
};

beforeEach(() => {
  vi.useFakeTimers({ now: START });
  device = createMemoryDevice();
  owner = { token: 'bearer' };
  requests = [];
  reply = () => ({ success: true });
});

afterEach(() => {
  vi.useRealTimers();
});

const metrics = () => new MetricsBatcher(device.storage, owner, http);
const health = () => new HealthEventBatcher(device.storage, owner, http);

const played = (mediaId: string) => ({ mediaId, viewTimeSec: 20, status: 'completed' as const });
const stall = (mediaId: string) => ({ eventType: 'media_stall' as const, mediaId });
const sizes = () => requests.map(({ events }) => events.length);
const fail = (error: unknown) => () => {
  throw error;
};

test('sends what waits after a while, and at once when there is enough of it, in batches', async () => {
  const uploader = health();
  uploader.enqueue({ eventType: 'app_gap', durationSec: 3.6, detail: 'x'.repeat(600) });
  await vi.advanceTimersByTimeAsync(9999);
  expect(requests).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(requests).toEqual([
    {
      path: '/api/metrics/health-events/batch',
      events: [
        {
          eventType: 'app_gap',
          durationSec: 4,
          detail: 'x'.repeat(500),
          clientTimestamp: '2026-03-01T12:00:00.000Z',
        },
      ],
      at: 10_000,
    },
  ]);

  owner.token = null;
  for (let i = 0; i < 45; i += 1) uploader.enqueue(stall(`m${i}`));
  await vi.advanceTimersByTimeAsync(0);
  owner.token = 'bearer';
  await vi.advanceTimersByTimeAsync(600);
  expect(sizes()).toEqual([1, 20, 20, 5]);
});

test('what has waited for most of its time leaves with the next event, and the disk in the same write', async () => {
  const writes = vi.spyOn(device.storage, 'setMany');
  const uploader = metrics();
  for (const id of ['a', 'b', 'c']) {
    uploader.enqueue(played(id));
    await vi.advanceTimersByTimeAsync(10_000);
  }
  expect(requests.map(({ at, events }) => [at, events.length])).toEqual([[20_000, 3]]);
  expect(writes).toHaveBeenCalledTimes(3);
  expect(device.storage.entries.get('@quenvaris:metrics_batch_queue')).toContain('"items":[]');
});

test('a power cut right after the server has taken a batch has nothing sent twice', async () => {
  const uploader = metrics();
  uploader.enqueue(played('a'));
  await vi.advanceTimersByTimeAsync(5000);
  await uploader.forceFlush();
  await vi.advanceTimersByTimeAsync(1);
  device = device.restart();
  await metrics().initialize();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sizes()).toEqual([1]);
});

test('tries again with growing pauses, for as long as it takes', async () => {
  reply = fail(new Error('network request failed'));
  vi.spyOn(Math, 'random').mockReturnValueOnce(0.123).mockReturnValueOnce(0.5).mockReturnValue(0.9);
  const uploader = health();
  uploader.enqueue(stall('a'));
  await vi.advanceTimersByTimeAsync(150_000);
  // The longest pause comes with a spread, so that a fleet doesn't ask in step.
  expect(requests.map(({ at }) => at / 1000)).toEqual([10, 10.5, 11.5, 13.5, 17.5, 25.5, 41.5, 86.5, 143.5]);

  reply = () => ({ success: true });
  requests = [];
  await uploader.forceFlush();
  expect(sizes()).toEqual([1]);
});

test.each([
  ['no network', () => (reply = fail(new Error('network request failed')))],
  ['no token', () => (owner.token = null)],
  ['a portal', () => (reply = fail(new HttpError(400, 'Bad Request', '<html>', false)))],
  ['a page in the place of an answer', () => (reply = () => '<html>')],
  ['a refused token', () => (reply = fail(new HttpError(401, 'Unauthorized', '{}')))],
])('days with %s cost no proof of play, whatever the clock says then', async (_, begin) => {
  const uploader = metrics();
  begin();
  for (let i = 0; i < 150; i += 1) uploader.enqueue(played(`m${i}`));
  await vi.advanceTimersByTimeAsync(3_600_000);
  await uploader.destroy();

  device = device.restart();
  vi.setSystemTime(START + 400 * DAY_MS);
  owner.token = 'bearer';
  reply = () => ({ success: true });
  requests = [];
  await metrics().initialize();
  await vi.advanceTimersByTimeAsync(30_100);
  expect(requests.flatMap(({ events }) => events)).toEqual(
    Array.from({ length: 150 }, (__, i) => played(`m${i}`)),
  );
});

const REFUSALS: [string, () => unknown][] = [
  ['an error', fail(new HttpError(422, 'Unprocessable', '{"error":"invalid"}'))],
  ['its word', () => ({ success: false })],
];
/** What the server has taken. */
let taken: string[];
const takeAllBut = (refused: readonly string[], refusal: () => unknown) => () => {
  const sent = (requests.at(-1)?.events as { mediaId: string }[]).map(({ mediaId }) => mediaId);
  if (sent.some((id) => refused.includes(id))) return refusal();
  taken.push(...sent);
  return { success: true };
};
const ids = (count: number) => Array.from({ length: count }, (_, i) => `m${i}`);

test.each(REFUSALS)(
  'a moment in which the server answers with %s costs no more than that',
  async (_, refusal) => {
    reply = refusal;
    health().enqueue(stall('a'));
    await vi.advanceTimersByTimeAsync(10_000);
    reply = () => ({ success: true });
    await vi.advanceTimersByTimeAsync(1000);
    expect(requests.map(({ at }) => at / 1000)).toEqual([10, 10.5]);
  },
);

test.each(REFUSALS)(
  'a server that refuses everything for hours with %s costs no event',
  async (_, refusal) => {
    taken = [];
    reply = refusal;
    const uploader = metrics();
    for (const id of ids(150)) uploader.enqueue(played(id));
    await vi.advanceTimersByTimeAsync(6 * 3_600_000);
    reply = takeAllBut([], refusal);
    requests = [];
    await vi.advanceTimersByTimeAsync(120_000);
    expect(taken.sort()).toEqual(ids(150).sort());
    expect(requests.length).toBeLessThan(20);
  },
);

test.each(REFUSALS)(
  'what the server always refuses with %s keeps back no other, and goes after a week',
  async (_, refusal) => {
    taken = [];
    const refused = ['m0', 'm1', 'm70', 'm149'];
    reply = takeAllBut(refused, refusal);
    const uploader = metrics();
    for (const id of ids(150)) uploader.enqueue(played(id));
    await vi.advanceTimersByTimeAsync(1_800_000);
    const others = ids(150).filter((id) => !refused.includes(id));
    expect(taken.sort()).toEqual(others.sort());

    vi.setSystemTime(START + 8 * DAY_MS);
    // With no other event beside it, nobody knows whose fault it is.
    for (let i = 0; i < 5; i += 1) {
      uploader.enqueue(played('new'));
      await vi.advanceTimersByTimeAsync(360_000);
    }
    requests = [];
    await vi.advanceTimersByTimeAsync(600_000);
    expect(requests).toEqual([]);
  },
);

test('while one media is never taken, the moments in which the server fails hold up no other', async () => {
  taken = [];
  const roll = dice(1);
  const refusal = fail(new HttpError(404, 'Not Found', '{"error":"no such media"}'));
  const take = takeAllBut(['m0'], refusal);
  reply = () => (roll() < 0.02 ? refusal() : take());
  const uploader = metrics();
  const shown = Array.from({ length: 24 * 180 }, (_, i) => `m${i % 10}`);
  let mostWaiting = 0;
  for (const [i, id] of shown.entries()) {
    uploader.enqueue(played(id));
    await vi.advanceTimersByTimeAsync(20_000);
    const others = Math.floor((i + 1) * 0.9);
    mostWaiting = Math.max(mostWaiting, others - taken.length);
  }
  expect(mostWaiting).toBeLessThan(60);
});

test('one event that the server never takes costs a playlist of one media a few requests an hour', async () => {
  const isRefused = (event: unknown) => (event as { viewTimeSec: number }).viewTimeSec === 0;
  reply = () => ({ success: !requests.at(-1)?.events.some(isRefused) });
  const uploader = metrics();
  uploader.enqueue({ ...played('a'), viewTimeSec: 0 });
  for (let i = 0; i < 3 * 180; i += 1) {
    uploader.enqueue(played('a'));
    await vi.advanceTimersByTimeAsync(20_000);
  }
  expect(requests.filter(({ events }) => events.some(isRefused)).length).toBeLessThan(3 * 15);
});

test('a proof that is refused once after a week without a network isn’t lost', async () => {
  taken = [];
  reply = fail(new Error('network request failed'));
  const uploader = metrics();
  for (const id of ['a', 'b']) uploader.enqueue(played(id));
  await vi.advanceTimersByTimeAsync(60_000);
  vi.setSystemTime(START + 9 * DAY_MS);
  const refuse = takeAllBut(['b'], () => ({ success: false }));
  reply = refuse;
  while (!taken.includes('a')) await vi.advanceTimersByTimeAsync(1000);
  await vi.advanceTimersByTimeAsync(1000);
  reply = takeAllBut([], refuse);
  await vi.advanceTimersByTimeAsync(360_000);
  expect(taken).toEqual(['a', 'b']);
});

test('hours in which the server fails over most media keep back no other, and cost none of their events', async () => {
  taken = [];
  const refusal = vi.fn(fail(new HttpError(500, 'Internal Server Error', '{"error":"no such media"}')));
  reply = takeAllBut(['m0', 'm1'], refusal);
  const uploader = metrics();
  const shown = Array.from({ length: 3 * 360 }, (_, i) => `m${i % 3}`);
  for (const id of shown) {
    uploader.enqueue(played(id));
    await vi.advanceTimersByTimeAsync(20_000);
  }
  await vi.advanceTimersByTimeAsync(60_000);
  expect(taken).toEqual(shown.filter((id) => id === 'm2'));
  expect(refusal.mock.calls.length).toBeLessThan(100);
  reply = takeAllBut([], refusal);
  await vi.advanceTimersByTimeAsync(360_000);
  expect(taken.sort()).toEqual(shown.sort());
});

test.each([
  [404, 0.5],
  [500, 0.8],
])('a service that answers %d to a share of %d of all requests costs no event', async (status, share) => {
  taken = [];
  const roll = dice(1);
  const refusal = fail(new HttpError(status, 'Error', '{"error":"no route"}'));
  const take = takeAllBut([], refusal);
  reply = () => (roll() < share ? refusal() : take());
  const uploader = metrics();
  for (const id of ids(500)) {
    uploader.enqueue(played(id));
    await vi.advanceTimersByTimeAsync(20_000);
  }
  reply = take;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(taken.sort()).toEqual(ids(500).sort());
});

test('what comes while a batch is on its way stays, and nothing of a former owner does', async () => {
  const uploader = metrics();
  let answer: (value: unknown) => void = () => undefined;
  reply = () => new Promise((resolve) => (answer = resolve));
  uploader.enqueue(played('a'));
  await vi.advanceTimersByTimeAsync(30_000);
  uploader.enqueue(played('b'));
  uploader.enqueue({ ...played(''), viewTimeSec: 1 });
  await vi.advanceTimersByTimeAsync(0);
  answer({ success: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(requests.map(({ events }) => events)).toEqual([[played('a')], [played('b')]]);

  await uploader.clear();
  answer({ success: false });
  await vi.advanceTimersByTimeAsync(60_000);
  device = device.restart();
  await metrics().initialize();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests).toHaveLength(2);
});
