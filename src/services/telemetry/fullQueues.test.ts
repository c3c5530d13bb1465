import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { EVENT } from '../../constants/events';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { ContinuousLogBatcher } from '../continuousLogBatcher';
import { LogBufferService } from '../logBuffer';
import { MetricsBatcher } from '../metricsBatcher';
import { BatchQueueService } from '../queue/batchQueueService';
import { DownloadEventQueueService } from '../queue/downloadEventQueueService';
import { HealthEventBatcher } from './healthEventBatcher';
import { SystemEventBatcher } from './systemEventBatcher';

const MEGABYTE = 1_000_000;
const SHOWINGS = 10_000;

let device: MemoryDevice;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 1) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  device = createMemoryDevice();
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const offline = { token: null, canReport: false, send: () => false };

function start() {
  const { storage } = device;
  const buffer = new LogBufferService();
  const proofs = new MetricsBatcher(storage, offline);
  const logs = new ContinuousLogBatcher(buffer, { upload: async () => undefined }, storage, proofs);
  return {
    buffer,
    proofs,
    logs,
    health: new HealthEventBatcher(storage, offline),
    system: new SystemEventBatcher(storage, offline),
    notices: new BatchQueueService(storage, offline),
    downloads: new DownloadEventQueueService(storage, offline),
  };
}

const showing = (index: number) => ({
  mediaId: `5f0c8a52-6f0e-4b57-9c6e-${String(index).padStart(12, '0')}`,
  mediaTitle: 'Promoção de inverno',
  mediaUrl: `https://midia.example.com/contas/1234/videos/promocao-de-inverno-${index}.mp4`,
  startedAt: new Date().toISOString(),
  endedAt: new Date().toISOString(),
  viewTimeSec: 20,
  status: 'completed' as const,
});

test('a long outage fills the queues, and leaves the small store room for all else; the logs give way first', async () => {
  const { buffer, proofs, logs, health, system, notices, downloads } = start();
  await Promise.all([proofs.initialize(), logs.start()]);
  const write = (count: number) => {
    for (let index = 0; index < count; index += 1) {
      const message = `Linha ${index}: ${'não há conexão '.repeat(20)}`;
      buffer.addLog({ timestamp: new Date().toISOString(), level: 'info', tag: 'RADIO', message, data: {} });
    }
  };
  write(10_000);
  await vi.advanceTimersByTimeAsync(60_000);
  const logsAlone = logs.queuedBytes;
  expect(logsAlone).toBeGreaterThan(3.5 * MEGABYTE);

  for (let index = 0; index < SHOWINGS; index += 1) proofs.enqueue(showing(index));
  const detail = 'ã'.repeat(500);
  for (let index = 0; index < 600; index += 1) {
    health.enqueue({ eventType: 'media_stall', detail });
    system.enqueue({ eventType: 'command_executed', detail });
    await notices.enqueue(EVENT.MEDIA_PLAYING, { id: `${index}`, detail });
    await downloads.enqueue(EVENT.MEDIA_STATUS_SYNC + index, { medias: detail.repeat(20) });
  }
  write(10);
  await vi.advanceTimersByTimeAsync(60_000);

  const stored = [...device.storage.entries.values()].join('');
  expect(Buffer.byteLength(stored)).toBeLessThan(5 * MEGABYTE);
  expect(logs.queuedBytes).toBeLessThan(logsAlone / 4);
  await device.storage.set('media_cache_state', 'x'.repeat(MEGABYTE));

  device = device.restart();
  const next = start().proofs;
  await next.initialize();
  expect(next.queuedBytes).toBe(proofs.queuedBytes);
  expect(next.queuedBytes).toBeGreaterThan(3.4 * MEGABYTE);
});
