/** The device's vital signs at one moment, as the server reads them. What nobody could tell is null. */
import type * as v from 'valibot';

import type { DeviceSnapshotInputSchema } from '../../../contracts/screens/reports';
import { guarded } from '../../../lib/guarded';
import { device } from '../../../platform';
import { collectDeviceInfo, collectStorageInfo } from '../../device/deviceInfo';
import { healthCheckService } from '../../HealthCheckService';
import { getLogger } from '../../logging/getLogger';
import { mediaCacheService } from '../../mediaCacheService';
import { getNativeMemoryInfo } from '../../supervision/nativeWatchdogBridge';

export type DeviceSnapshot = v.InferInput<typeof DeviceSnapshotInputSchema>;

const log = getLogger('device-telemetry');

export async function collectSnapshot(): Promise<DeviceSnapshot> {
  const { build, hardware, updater } = device;
  const [facts, cacheSize, network, uptime, memory] = await Promise.all([
    readOrNull('aparelho', async () => ({ ...collectDeviceInfo(), storage: await collectStorageInfo() })),
    readOrNull('cache', () => mediaCacheService.getCacheSize()),
    readOrNull('rede', () => device.network.read()),
    readOrNull('uptime', () => hardware.uptime()),
    getNativeMemoryInfo(),
  ]);
  return {
    appVersion: build.nativeVersion,
    jsVersion: build.logicVersion,
    runtimeVersion: updater.runtimeVersion,
    updateId: updater.updateId,
    channel: updater.channel,
    osVersion: facts?.osVersion ?? null,
    model: facts?.model ?? null,
    brand: facts?.brand ?? null,
    uptimeSec: uptime === null ? null : Math.floor(uptime / 1000),
    memoryTotalBytes: memory?.totalBytes ?? hardware.totalMemory,
    memoryUsedBytes: memory?.usedBytes ?? null,
    memoryUsedPercent: memory ? Math.round(memory.usedPercent * 10) / 10 : null,
    storageTotalBytes: facts?.storage.totalSpace ?? null,
    storageUsedBytes: facts?.storage.usedSpace ?? null,
    storageUsedPercent: facts?.storage.usedPercentage ?? null,
    cpuUsedPercent: null,
    batteryLevel: null,
    networkType: network?.type ?? null,
    signalStrength: network?.strength ?? null,
    connectionQuality: healthCheckService.getConnectionQuality(),
    mediaCacheFiles: null,
    mediaCacheBytes: cacheSize,
  };
}

async function readOrNull<T>(source: string, read: () => Promise<T>): Promise<T | null> {
  return (await guarded(log.debug, `Leitura indisponível: ${source}`, read)) ?? null;
}
