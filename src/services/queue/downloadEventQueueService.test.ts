/*
 * Drives the download queue against a server that each test can swap, refuse with or disconnect.
 * `owner` holds the current server and starts as `OFFLINE`; `connect` replaces it and records in
 * `heard` the media ids it took. `hold` enqueues failures, which stay in the queue unless a
 * connected server takes them. Time is faked, so the pauses within a flush pass only when a test
 * advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { asRecord } from '../../lib/records';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { DownloadEventQueueService } from './downloadEventQueueService';

const FAILED = 'media_download_failed';

const OFFLINE = { canReport: false, send: () => false };

let device: MemoryDevice;
let owner: ConstructorParameters<typeof DownloadEventQueueService>[1];
let queue: DownloadEventQueueService;

/**
 * `owner` is looked up at each access, so `connect` can change the server under a queue that is
 * already running.
 */
const start = () =>
  new DownloadEventQueueService(device.storage, {
    get canReport() {
      return owner?.canReport ?? false;
    },
    send: (...message) => owner?.send(...message) ?? false,
  });

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device = createMemoryDevice();
  owner = OFFLINE;
  queue = start();
});

afterEach(() => {
  vi.useRealTimers();
});

/** A server that takes the events of every media that it `accepts`. */
function connect(accepts: (mediaId: unknown) => boolean = () => true) {
  const heard: unknown[] = [];
  const send = (_type: string, data: unknown) => {
    const { media_id } = asRecord(data);
    if (!accepts(media_id)) return false;
    heard.push(media_id);
    return true;
  };
  const server = { canReport: true, send, heard };
  owner = server;
  return server;
}

const hold = async (...ids: string[]) => {
  // One after the other, so that the held events lie in the order of the arguments.
  for (const media_id of ids) await queue.enqueue(FAILED, { media_id });
};
const heldIds = () => queue.getQueueSnapshot().map(({ data }) => data['media_id']);

test('sends at once what the server takes, and holds the rest over a restart', async () => {
  await hold('before the socket');
  const server = connect((id) => id === 'taken');
  await hold('taken', 'refused');
  // Another server takes over, one that can't report; `server` is still the first, whose list is
  // checked below.
  connect().canReport = false;
  await hold('offline');
  expect(server.heard).toEqual(['taken']);

  await vi.advanceTimersByTimeAsync(2000);
  device = device.restart();
  queue = start();
  await queue.initialize();
  expect(heldIds()).toEqual(['before the socket', 'refused', 'offline']);
  expect(queue.getPendingCount()).toBe(3);
});

test('holds the first event of each kind and media, and a status list whole', async () => {
  // About 21 KB of JSON, well under the 262,144 bytes the service allows for one item.
  const medias = Array.from({ length: 500 }, (_, i) => ({ media_id: `a-media-with-a-long-id-${i}` }));
  await queue.enqueue('media_status_sync', { medias });
  await queue.enqueue('media_status_sync', { medias: [] });
  await queue.enqueue(FAILED, { media_id: 'a', attempt: 1 });
  await queue.enqueue(FAILED, { media_id: 'a', attempt: 2 });
  await queue.enqueue('media_download_completed', { media_id: 'a' });
  expect(queue.getQueueSnapshot().map(({ data }) => data)).toEqual([
    { medias },
    { media_id: 'a', attempt: 1 },
    { media_id: 'a' },
  ]);
});

test('a flush sends one event after the other, and keeps what came meanwhile and what it could not send', async () => {
  await hold('a', 'b', 'c', 'd');
  const server = connect((id) => id !== 'b');
  const flushing = queue.flushPendingEvents();
  expect(await queue.flushPendingEvents()).toBe(0);
  // `a` goes out at 0 ms, `b` is refused at 100 and `c` goes out at 200. `d` is due at 300, when
  // the connection is gone, so it keeps 0 attempts.
  await vi.advanceTimersByTimeAsync(200);
  expect(server.heard).toEqual(['a', 'c']);

  server.canReport = false;
  await hold('e');
  await vi.advanceTimersByTimeAsync(100);
  expect(await flushing).toBe(2);
  expect(queue.getQueueSnapshot()).toMatchObject([
    { data: { media_id: 'b' }, attempts: 1, lastError: 'Send returned false' },
    { data: { media_id: 'd' }, attempts: 0 },
    { data: { media_id: 'e' }, attempts: 0 },
  ]);
});

test('an event that failed three times is given up', async () => {
  await hold('a');
  connect(() => false);
  for (let flush = 1; flush <= 3; flush++) expect(await queue.flushPendingEvents()).toBe(0);
  expect(heldIds()).toEqual(['a']);
  const server = connect();
  // The third failure left the event held with 3 attempts; this flush drops it unsent, though the
  // server would now take it.
  expect(await queue.flushPendingEvents()).toBe(0);
  expect([server.heard, heldIds()]).toEqual([[], []]);
});

test('events cleared during a flush stay cleared', async () => {
  await hold('a', 'b');
  connect(() => false);
  const flushing = queue.flushPendingEvents();
  // Lets `a` be refused and the flush reach its pause, so that the clearing falls between two
  // sends.
  await vi.advanceTimersByTimeAsync(0);
  await queue.clearQueue();
  await vi.advanceTimersByTimeAsync(1000);
  await flushing;
  expect(heldIds()).toEqual([]);
});
