/*
 * Runs the batch queue on an in-memory device, with a clock that moves only when told to, and
 * looks at the batches it hands over. `beforeEach` gives each test a new device, a screen that
 * accepts batches and a new queue. The tests then steer the screen through its fields and through
 * `accepts`. They read the outcome from `batches`, from the stored text or from a second service
 * built by `restart`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import type { Screen } from '../screen';
import { BatchQueueService, type EventBatch } from './batchQueueService';

const START = Date.UTC(2026, 0, 1);

let device: MemoryDevice;
let queue: BatchQueueService;
let batches: EventBatch[];
let screen: { canReport: boolean; token: string | null; send: Screen['send'] };
let accepts: boolean;

beforeEach(() => {
  vi.useFakeTimers({ now: START });
  device = createMemoryDevice();
  batches = [];
  accepts = true;
  const send = (_type: string, batch: unknown) => {
    // Recorded before the answer, so `batches` lists refused batches as well as accepted ones.
    batches.push(batch as EventBatch);
    return accepts;
  };
  // The queue keeps this very object, so a test changes its fields; assigning another object to
  // `screen` would not reach a queue already built.
  screen = { canReport: true, token: 'new-token', send };
  queue = new BatchQueueService(device.storage, screen);
});

afterEach(() => {
  vi.useRealTimers();
});

/** What a report may wait for the disk. */
const WRITE_MS = 2000;

const restart = () => new BatchQueueService(device.restart().storage, screen);
const stored = () => device.storage.entries.get('@quenvaris:batch_event_queue') ?? '';

test('holds the latest event of each kind, in the place of the first, and sends them together', async () => {
  await queue.enqueue('tv_status_notify', { status: 'ONLINE' });
  await queue.enqueue('media_playing', { id: 'm1', n: 1 });
  await queue.enqueue('media_playing', { media_id: 'm2' });
  await queue.enqueue('media_playing', { id: 'm1', n: 2 });
  await queue.enqueue('tv_status_notify', { status: 'OFFLINE' });
  expect(await queue.enqueue('batch_events', {})).toBe(false);

  expect(await queue.flush()).toBe(3);
  const timestamp = new Date(START).toISOString();
  expect(batches).toEqual([
    {
      events: [
        { type: 'tv_status_notify', data: { status: 'OFFLINE', token: 'new-token' }, timestamp },
        { type: 'media_playing', data: { id: 'm1', n: 2 }, timestamp },
        { type: 'media_playing', data: { media_id: 'm2' }, timestamp },
      ],
      count: 3,
      sent_at: timestamp,
    },
  ]);
  expect(await queue.flush()).toBe(0);
});

test('never stores a token: the batch gets the one that is valid when it leaves', async () => {
  await queue.enqueue('tv_status_notify', { status: 'ONLINE', token: 'old-token' });
  await vi.advanceTimersByTimeAsync(WRITE_MS);
  // Gives the next check its weight: `stored` returns an empty text when nothing was written, and
  // that holds no token either.
  expect(stored()).toContain('ONLINE');
  expect(stored()).not.toContain('old-token');

  screen.token = null;
  await queue.flush();
  expect(batches[0]?.events[0]?.data).toEqual({ status: 'ONLINE' });
});

test('survives a restart for a day, and nobody watches after it', async () => {
  // Keeps the switch to streaming below from sending the events, which would empty the queue
  // before the restart.
  screen.canReport = false;
  await queue.enqueue('tv_status', { n: 1 });
  vi.setSystemTime(START + 1000);
  await queue.enqueue('storage_update', { n: 2 });
  queue.setStreamingMode('streaming');
  await vi.advanceTimersByTimeAsync(WRITE_MS);

  // The first event is now exactly 86,400,000 ms old and is dropped; the second is 1000 ms younger
  // and stays, hence the count of 1.
  vi.setSystemTime(START + 86_400_000);
  const restarted = restart();
  await restarted.initialize();
  expect(restarted.getPendingCount()).toBe(1);
  expect(restarted.shouldBatchEvent('tv_status')).toBe(true);
});

test('is sent every five minutes, and at once when a dashboard begins to watch', async () => {
  screen.canReport = false;
  await queue.enqueue('tv_status', {});
  await vi.advanceTimersByTimeAsync(300_000);
  // The interval fired, but the screen couldn't report, so the event waits for the next round at
  // 600,000 ms.
  expect(batches).toHaveLength(0);
  screen.canReport = true;
  await vi.advanceTimersByTimeAsync(300_000);
  expect(batches).toHaveLength(1);

  await queue.enqueue('tv_status', {});
  queue.setStreamingMode('streaming');
  await vi.advanceTimersByTimeAsync(0);
  expect(batches).toHaveLength(2);
  expect(queue.shouldBatchEvent('tv_status')).toBe(false);
});

test('an event is given up after three refused batches; a batch that could not be tried costs nothing', async () => {
  await queue.enqueue('tv_status', {});
  accepts = false;
  await queue.flush();
  await queue.enqueue('storage_update', {});
  await queue.flush();
  screen.canReport = false;
  await queue.flush();
  screen.canReport = true;
  await queue.flush();
  accepts = true;
  await queue.flush();
  // `tv_status` fails in batches 1, 2 and 3 and is gone before the last flush; `storage_update`
  // joined one batch later, has failed twice and is sent. The flush while `canReport` was false
  // adds neither a batch nor a failure.
  expect(batches.map(({ events }) => events.map(({ type }) => type))).toEqual([
    ['tv_status'],
    ['tv_status', 'storage_update'],
    ['tv_status', 'storage_update'],
    ['storage_update'],
  ]);
});

test('rests after destroy and keeps what it holds; clear leaves nothing for the next owner', async () => {
  await queue.enqueue('tv_status', {});
  await queue.destroy();
  // Counts every timer, so the flush interval must be gone and no write may still be waiting.
  expect(vi.getTimerCount()).toBe(0);
  const restarted = restart();
  await restarted.initialize();
  expect(restarted.getPendingCount()).toBe(1);

  await queue.clear();
  expect(queue.getPendingCount()).toBe(0);
  const next = restart();
  await next.initialize();
  expect(next.getPendingCount()).toBe(0);
});
