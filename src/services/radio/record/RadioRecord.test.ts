import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { uptimeMs } from '../../../lib/Stopwatch';
import { createMemoryDevice } from '../../../platform/memory';
import { HttpError } from '../../http/HttpError';
import type { HealthEvent } from '../../telemetry/healthEventBatcher';
import type { MediaMetricEvent } from '../../metricsBatcher';
import { localDay } from './RadioMetricsAccumulator';
import type { RadioMetricsDelta } from './RadioMetricsDelta';
import { postRadioDelta } from './radioMetricsReporter';
import { RadioRecord } from './RadioRecord';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const LATE = new Date(2026, 0, 5, 23, 50).getTime();

beforeEach(() => {
  vi.useFakeTimers({ now: LATE });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});
afterEach(() => void vi.useRealTimers());

/** Gets on by a second each second. */
const playing = () => uptimeMs() / SECOND;

function start(device = createMemoryDevice()) {
  const server = {
    taken: [] as RadioMetricsDelta[],
    refuses: (_delta: RadioMetricsDelta) => false,
    failure: new Error('Request aborted'),
  };
  const plays: MediaMetricEvent[] = [];
  const troubles: HealthEvent[] = [];
  const record = new RadioRecord(
    device.storage,
    { enqueue: (event) => plays.push(event) },
    { enqueue: (event) => troubles.push(event) },
    async (delta) => {
      if (server.refuses(delta)) throw server.failure;
      server.taken.push(delta);
    },
  );
  return { device, record, server, plays, troubles };
}

test('each play and each trouble is told at once, and nothing else is', () => {
  const { record, plays, troubles } = start();
  const endedAt = new Date(LATE).toISOString();
  record.tell('radio.track_played', { audioId: 'a' });
  record.tell('radio.interleave_executed', { audioId: 'b', driftMs: 5 });
  record.tell('radio.skip_missing', { audioId: 'c' });
  record.tell('radio.skip_missing', {});
  record.tell('radio.volume_applied', { volume: 1 });
  expect(plays).toEqual([
    { mediaId: 'a', status: 'completed', viewTimeSec: 0, endedAt },
    { mediaId: 'b', status: 'completed', viewTimeSec: 0, endedAt },
    { mediaId: 'c', status: 'skipped', viewTimeSec: 0, endedAt },
  ]);
  record.tell('radio.download_failed', { audioId: 'a', error: 'x'.repeat(800) });
  record.tell('radio.storage_full', { audioId: 'a' });
  record.tell('radio.player_gave_up', { consecutive: 3 });
  expect(troubles).toEqual([
    { eventType: 'radio_download_failed', mediaId: 'a', detail: 'x'.repeat(500), clientTimestamp: endedAt },
    { eventType: 'radio_storage_full', mediaId: 'a', clientTimestamp: endedAt },
    { eventType: 'radio_player_stall', clientTimestamp: endedAt },
  ]);
});

test('the days’ counts agree with what was heard, whatever happens to the date', async () => {
  const { record, server } = start();
  const end = record.begin(playing);
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  record.setAudioOnAir('a');
  await vi.advanceTimersByTimeAsync(50 * SECOND);
  record.tell('radio.track_played', { audioId: 'a' });
  record.setAudioOnAir('b');
  vi.setSystemTime(0);
  await vi.advanceTimersByTimeAsync(20 * SECOND);
  vi.setSystemTime(LATE + 80 * SECOND);
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  record.tell('radio.track_played', { audioId: 'b' });
  end();
  // Nobody counts while the radio doesn't run.
  await vi.advanceTimersByTimeAsync(MINUTE);
  record.begin(playing)();
  await vi.advanceTimersByTimeAsync(0);

  const sum = (count: (delta: RadioMetricsDelta) => number) =>
    server.taken.reduce((total, delta) => total + count(delta), 0);
  const heard = (id: string) =>
    sum(({ perAudio }) => perAudio.find(({ audioId }) => audioId === id)?.onAirSec ?? 0);
  expect(sum(({ silenceSec }) => silenceSec)).toBe(10);
  expect([heard('a'), heard('b')]).toEqual([50, 1220]);
  expect(sum(({ onAirSec }) => onAirSec)).toBe(1270);
  expect(sum(({ plays }) => plays)).toBe(2);
  expect(new Set(server.taken.map(({ day }) => day))).toContain('2026-01-06');
});

test('a day that the server doesn’t take is sent again, and outlives the night', async () => {
  const { device, record, server } = start();
  const play = (audioId: string) => record.tell('radio.track_played', { audioId });
  play('a');
  vi.setSystemTime(LATE + 20 * MINUTE);
  play('b');
  server.refuses = ({ day }) => day === '2026-01-06';
  await record.flush();
  expect(server.taken).toMatchObject([{ day: '2026-01-05', plays: 1 }]);
  play('b');
  // On its way when the night's restart comes.
  server.refuses = () => true;
  void record.flush();
  await record.rest();

  const next = start(device.restart());
  await next.record.load();
  await next.record.flush();
  expect(next.server.taken).toMatchObject([
    { day: '2026-01-06', plays: 2, perAudio: [{ audioId: 'b', plays: 2 }] },
  ]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(next.device.storage.entries.size).toBe(0);
});

test('the next owner’s service hears nothing of what was played before', async () => {
  const { device, record, server } = start();
  record.tell('radio.track_played', { audioId: 'a' });
  vi.setSystemTime(LATE + 20 * MINUTE);
  record.tell('radio.track_played', { audioId: 'a' });
  const sending = record.flush();
  await record.forget();
  await sending;
  await record.flush();
  await record.rest();
  // The first day was on its way already.
  expect(server.taken).toHaveLength(1);
  expect(device.storage.entries.size).toBe(0);
});

test('nor of what a slow disk tells of it after the removal', async () => {
  const before = start();
  before.record.tell('radio.track_played', { audioId: 'a' });
  before.server.refuses = () => true;
  await before.record.rest();
  const { device, record, server } = start(before.device.restart());
  device.storageThread.callMs = 10 * SECOND;
  // It can't take the removal either, and others had to be asked first.
  device.storage.fail('removeMany');
  void record.load();
  void record.forget();
  await vi.advanceTimersByTimeAsync(MINUTE);
  void record.load();
  await vi.advanceTimersByTimeAsync(MINUTE);
  await record.flush();
  expect(server.taken).toEqual([]);
});

test('the server gets the counts under its own names, and only from a screen with a login', async () => {
  const postJson = vi.fn(async () => ({}));
  const counts = { onAirSec: 9, silenceSec: 1, plays: 1, interleaves: 0, skips: 0, restarts: 0 };
  const delta = { day: '2026-01-05', ...counts, perAudio: [{ audioId: 'a', plays: 1, onAirSec: 9 }] };
  await postRadioDelta(delta, { tvId: 'tv_1', token: 'token' }, { postJson });
  expect(postJson).toHaveBeenCalledWith('/api/tvs/tv_1/radio/metrics', {
    tvId: 'tv_1',
    day: '2026-01-05',
    ...counts,
    perAudio: [{ audio_id: 'a', plays: 1, on_air_sec: 9 }],
  });
  await expect(postRadioDelta(delta, { tvId: 'tv_1', token: null }, { postJson })).rejects.toThrow(
    'sem tvId/token',
  );
});

test('a day is that of the given time zone', () => {
  expect(localDay(Date.UTC(2026, 0, 6, 2, 30), 'America/Sao_Paulo')).toBe('2026-01-05');
  expect(localDay(Date.UTC(2026, 0, 6, 2, 30), 'UTC')).toBe('2026-01-06');
});

test('hours in which the server takes the counts, and confirms them too late, don’t multiply them by a hundred', async () => {
  const { record, server } = start();
  record.begin(playing);
  record.setAudioOnAir('a');
  server.refuses = (delta) => {
    server.taken.push(delta);
    return true;
  };
  await vi.advanceTimersByTimeAsync(8 * 60 * MINUTE);
  server.refuses = () => false;
  await vi.advanceTimersByTimeAsync(2 * 60 * MINUTE);
  const told = server.taken.reduce((sum, { onAirSec }) => sum + onAirSec, 0);
  expect(told / 36_000).toBeLessThan(6);
});

test('nor does a power cut then cost more than some minutes of them', async () => {
  const { device, record, server } = start();
  record.begin(playing);
  record.setAudioOnAir('a');
  server.refuses = () => true;
  await vi.advanceTimersByTimeAsync(3 * 60 * MINUTE);

  const next = start(device.restart());
  await next.record.load();
  await next.record.flush();
  const told = next.server.taken.reduce((sum, { onAirSec }) => sum + onAirSec, 0);
  expect(told).toBeGreaterThan(10_800 - 720);
});

test.each([
  ['a network', new Error('Network request failed')],
  ['a service', new HttpError(503, 'Service Unavailable', '<html>', false)],
])('after a night without %s the counts arrive within minutes', async (_, failure) => {
  const { record, server } = start();
  record.begin(playing);
  server.failure = failure;
  server.refuses = () => true;
  await vi.advanceTimersByTimeAsync(8 * 60 * MINUTE);
  server.refuses = () => false;
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(server.taken).not.toEqual([]);
});

test('a day that the server won’t have doesn’t hold up the next one', async () => {
  const { record, server } = start();
  record.begin(playing);
  server.failure = new HttpError(422, 'Unprocessable', '{}');
  server.refuses = ({ day }) => day === '2026-01-05';
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(server.taken.length).toBeGreaterThan(20);
});
