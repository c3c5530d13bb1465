import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../../platform/current';
import { getLogger } from '../logging/getLogger';
import { metricsBatcher } from '../metricsBatcher';
import { batchQueueService } from '../queue/batchQueueService';
import { downloadEventQueueService } from '../queue/downloadEventQueueService';
import { clearReports, startReports, stopReports } from './reports';
import { healthEventBatcher } from './healthEventBatcher';
import { systemEventBatcher } from './systemEventBatcher';

const MINE = 'former-owner';
const stored = () => [...current.storage.entries.values()].join();

beforeEach(async () => {
  vi.useFakeTimers();
  metricsBatcher.enqueue({ mediaId: MINE, viewTimeSec: 1, status: 'completed' });
  healthEventBatcher.enqueue({ eventType: 'media_stall', mediaId: MINE });
  systemEventBatcher.enqueue({ eventType: 'command_executed', detail: MINE });
  await downloadEventQueueService.enqueue('media_download_failed', { media_id: MINE });
  await batchQueueService.enqueue('media_playing', { id: MINE });
  await vi.advanceTimersByTimeAsync(0);
});

afterEach(() => {
  vi.useRealTimers();
});

test('reports that are stopped rest, and go on with the next start', async () => {
  await startReports();
  await vi.advanceTimersByTimeAsync(0);
  const running = vi.getTimerCount();
  await stopReports();
  expect(vi.getTimerCount()).toBe(0);
  await startReports();
  await vi.advanceTimersByTimeAsync(0);
  expect(vi.getTimerCount()).toBeGreaterThanOrEqual(running);
});

test('nothing of a former owner comes back after the reports were cleared', async () => {
  await startReports();
  getLogger('radio').warn(MINE);
  await vi.advanceTimersByTimeAsync(0);
  expect(stored()).toContain('"tag":"RADIO"');
  expect(stored()).toContain(MINE);
  await clearReports();
  await startReports();
  metricsBatcher.enqueue({ mediaId: 'new', viewTimeSec: 1, status: 'completed' });
  await vi.advanceTimersByTimeAsync(600_000);
  expect(stored()).not.toContain(MINE);
  expect(stored()).toContain('"mediaId":"new"');
});
