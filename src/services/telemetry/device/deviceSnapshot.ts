/** The device's vital signs at one moment, as the server reads them. What nobody could tell is null. */
import { guarded } from '../../../lib/guarded';
import { device } from '../../../platform';
import { collectDeviceInfo, collectStorageInfo } from '../../device/deviceInfo';
import { healthCheckService, type ConnectionQuality } from '../../HealthCheckService';
import { getLogger } from '../../logging/getLogger';
import { mediaCacheService } from '../../mediaCacheService';
import { getNativeMemoryInfo } from '../../supervision/nativeWatchdogBridge';

export interface DeviceSnapshot {
  appVersion: string | null;
  jsVersion: string | null;
  runtimeVersion: string | null;
  updateId: string | null;
  channel: string | null;
  osVersion: string | null;
  model: string | null;
  brand: string | null;
  uptimeSec: number | null;
  memoryTotalBytes: number | null;
  memoryUsedBytes: number | null;
  memoryUsedPercent: number | null;
  storageTotalBytes: number | null;
  storageUsedBytes: number | null;
  storageUsedPercent: number | null;
  cpuUsedPercent: null;
  batteryLevel: null;
  networkType: string | null;
  signalStrength: number | null;
  connectionQuality: ConnectionQuality;
  mediaCacheFiles: null;
  mediaCacheBytes: number | null;
}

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
