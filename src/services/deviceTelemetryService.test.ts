import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../platform/current';
import { DeviceTelemetryService } from './deviceTelemetryService';
import { collectSnapshot } from './telemetry/device/deviceSnapshot';

/** What a report may wait for the disk. */
const WRITE_MS = 2000;
const MINUTE_MS = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-01T12:00:00.000Z') });
  current.reset();
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  delete current.nativeServices.provided.AppHeartbeat;
});

test('a snapshot tells what the device tells, and null for the rest', async () => {
  current.nativeServices.provided.AppHeartbeat = {
    getMemoryInfo: async () => ({ totalBytes: 1000, usedBytes: 333, usedPercent: 33.333 }),
  };
  vi.spyOn(current.hardware, 'uptime').mockResolvedValue(61_999);
  expect(JSON.stringify(await collectSnapshot(), null, 1)).toMatchInlineSnapshot(`
    "{
     "appVersion": "1.0.0",
     "jsVersion": "1.0.0",
     "runtimeVersion": "1.0.0",
     "updateId": null,
     "channel": "production",
     "osVersion": "12",
     "model": "Test TV",
     "brand": "Memory",
     "uptimeSec": 61,
     "memoryTotalBytes": 1000,
     "memoryUsedBytes": 333,
     "memoryUsedPercent": 33.3,
     "storageTotalBytes": 8589934592,
     "storageUsedBytes": 0,
     "storageUsedPercent": 0,
     "cpuUsedPercent": null,
     "batteryLevel": null,
     "networkType": "ethernet",
     "signalStrength": null,
     "connectionQuality": "excellent",
     "mediaCacheFiles": null,
     "mediaCacheBytes": 0
    }"
  `);

  current.nativeServices.provided.AppHeartbeat = { getMemoryInfo: () => new Promise(() => undefined) };
  vi.spyOn(current.hardware, 'uptime').mockRejectedValue(new Error('unknown'));
  vi.spyOn(current.network, 'read').mockRejectedValue(new Error('unknown'));
  current.files.fail('totalSpace');
  const reading = collectSnapshot();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await reading).toMatchObject({
    memoryTotalBytes: current.hardware.totalMemory,
    memoryUsedBytes: null,
    memoryUsedPercent: null,
    uptimeSec: null,
    networkType: null,
    storageTotalBytes: 0,
    storageUsedPercent: 0,
  });
});

test('every two minutes the newest snapshot goes out, also one that came while another was on its way', async () => {
  const sent: unknown[] = [];
  let answer: (reply: unknown) => void = () => undefined;
  const http = {
    postJson: (_: string, body: unknown) => {
      sent.push((body as { uptimeSec: number }).uptimeSec);
      return new Promise<unknown>((resolve) => (answer = resolve));
    },
  };
  const owner: { token: string | null } = { token: null };
  const facts = await collectSnapshot();
  let count = 0;
  const collect = async () => ({ ...facts, uptimeSec: (count += 1) });
  const service = new DeviceTelemetryService(collect, owner, http, current.storage);
  const isStored = (uptimeSec: number) =>
    [...current.storage.entries.values()].some((text) => text.includes(`"uptimeSec":${uptimeSec},`));

  await service.start();
  await service.start();
  await vi.advanceTimersByTimeAsync(WRITE_MS);
  expect(sent).toEqual([]);
  expect(isStored(1)).toBe(true);

  owner.token = 'bearer';
  await vi.advanceTimersByTimeAsync(4 * MINUTE_MS);
  expect(sent).toEqual([2]);
  answer({ success: true });
  await vi.advanceTimersByTimeAsync(WRITE_MS);
  expect(isStored(3)).toBe(true);

  await vi.advanceTimersByTimeAsync(2 * MINUTE_MS);
  answer('<html>');
  await vi.advanceTimersByTimeAsync(WRITE_MS);
  expect(isStored(4)).toBe(true);
  await vi.advanceTimersByTimeAsync(2 * MINUTE_MS);
  answer({ success: true });
  await vi.advanceTimersByTimeAsync(WRITE_MS);
  expect(sent).toEqual([2, 4, 5]);
  expect(isStored(5)).toBe(false);

  service.stop();
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  expect(sent).toHaveLength(3);
});
