import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../../../platform/current';
import { deviceTelemetryService } from '../../../services/deviceTelemetryService';
import { getLogger } from '../../../services/logging/getLogger';
import { getLogContext } from '../../../services/logging/logContext';
import { metricsBatcher } from '../../../services/metricsBatcher';
import { batchQueueService } from '../../../services/queue/batchQueueService';
import { downloadEventQueueService } from '../../../services/queue/downloadEventQueueService';
import { healthEventBatcher } from '../../../services/telemetry/healthEventBatcher';
import { systemEventBatcher } from '../../../services/telemetry/systemEventBatcher';
import { useTVStore } from '../tvStore';
import { forgetAccount, restWorkers, startWorkers } from './workers';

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

afterEach(async () => {
  // What still waits for the disk would wait for ever on a clock that has ended.
  await metricsBatcher.destroy();
  vi.useRealTimers();
});

test('a start that comes while another runs has its turn: the server may know the screen only since then', async () => {
  const start = vi.spyOn(deviceTelemetryService, 'start');
  void startWorkers(useTVStore);
  void startWorkers(useTVStore);
  await vi.advanceTimersByTimeAsync(1000);
  expect(start).toHaveBeenCalledTimes(2);
});

test('what rests for a restart that doesn’t come goes on with the next start', async () => {
  const timersAfter = async (step: (store: typeof useTVStore) => Promise<void>) => {
    void step(useTVStore);
    await vi.advanceTimersByTimeAsync(0);
    return vi.getTimerCount();
  };
  const running = await timersAfter(startWorkers);
  const resting = await timersAfter(restWorkers);
  expect(resting).toBeLessThan(running);
  const resumed = await timersAfter(startWorkers);
  expect(resumed).toBeGreaterThan(resting);
  expect(await timersAfter(startWorkers)).toBe(resumed);
});

test('nothing of a former owner comes back after the screen has left its account', async () => {
  void startWorkers(useTVStore);
  getLogger('radio').warn(MINE);
  await vi.advanceTimersByTimeAsync(5000);
  expect(stored()).toContain('"tag":"RADIO"');
  expect(stored()).toContain(MINE);
  const { sessionId } = getLogContext();
  void forgetAccount(useTVStore);
  await vi.advanceTimersByTimeAsync(0);
  expect(getLogContext().sessionId).not.toBe(sessionId);
  void startWorkers(useTVStore);
  metricsBatcher.enqueue({ mediaId: 'new', viewTimeSec: 1, status: 'completed' });
  await vi.advanceTimersByTimeAsync(600_000);
  expect(stored()).not.toContain(MINE);
  expect(stored()).toContain('"mediaId":"new"');
});
