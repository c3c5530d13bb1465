/** What the server is told of the kind of device that a screen runs on. */
import { guarded } from '../../lib/guarded';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { device, type DeviceKind } from '../../platform';
import { deviceBindPersistence } from '../identity/deviceBindPersistence';
import { getLogger } from '../logging/getLogger';
import { appSignature } from './appSignature';
import { deviceIdentity } from './deviceIdentity';
import type { HardwareIdentity, HardwareIdentityWireFormat } from './hardwareIdentity';
import { collectTVFeatures, type TVFeatures } from './tvFeatures';

export interface BasicDeviceInfo {
  platform: 'tv' | 'android';
  /** In layout units. */
  width: number;
  height: number;
  orientation: 'landscape' | 'portrait';
}

export interface DeviceInfo extends BasicDeviceInfo, Omit<HardwareIdentity, 'appInstallationTime'> {
  osVersion?: string;
  appVersion?: string;
  versionCode?: number;
  signatureHash?: string;
  deviceType?: DeviceKind;
  deviceName?: string;
}

/** The wire form: the server reads exactly this mixture of naming styles. */
export interface BackendDeviceInfo extends BasicDeviceInfo, HardwareIdentityWireFormat {
  osVersion?: string;
  appVersion?: string;
  deviceType?: DeviceKind;
  deviceName?: string;
  /** ISO 8601. */
  collected_at: string;
  channel: string | null;
  appVariant: string | null;
  versionCode?: number;
  signatureHash?: string;
  features: TVFeatures;
  /** Only in the full form, like the installation time. */
  device_bind?: string;
}

/** In bytes. */
export interface StorageInfo {
  totalSpace: number;
  freeSpace: number;
  usedSpace: number;
  /** 0 to 100, with two decimals. */
  usedPercentage: number;
}

const log = getLogger('device-info');

export function collectBasicDeviceInfo(): BasicDeviceInfo {
  const size = device.display.size();
  const width = Math.round(size.width);
  const height = Math.round(size.height);
  return {
    platform: device.hardware.isTelevision ? 'tv' : 'android',
    width,
    height,
    orientation: width > height ? 'landscape' : 'portrait',
  };
}

export function collectDeviceInfo(): DeviceInfo {
  const { hardware, build } = device;
  const { appInstallationTime: _, ...identity } = deviceIdentity.collectHardwareIdentity();
  return {
    ...collectBasicDeviceInfo(),
    ...identity,
    ...withoutAbsent({
      osVersion: hardware.osVersion,
      appVersion: build.nativeVersion,
      versionCode: versionCodeOf(build.nativeBuild),
      signatureHash: appSignature.getAppSignatureSync(),
      deviceType: hardware.deviceType,
      deviceName: hardware.name,
    }),
  };
}

/** The short form, for where nothing may be waited for. */
export function collectDeviceInfoForBackend(): BackendDeviceInfo {
  const { platform, width, height, orientation, ...info } = collectDeviceInfo();
  return {
    platform,
    width,
    height,
    orientation,
    ...withoutAbsent({
      model: info.model,
      brand: info.brand,
      osVersion: info.osVersion,
      appVersion: info.appVersion,
      deviceType: info.deviceType,
      deviceName: info.deviceName,
      platform_id: info.platformId,
      os_build_fingerprint: info.osBuildFingerprint,
      os_build_id: info.osBuildId,
      os_internal_build_id: info.osInternalBuildId,
    }),
    collected_at: new Date().toISOString(),
    channel: device.updater.channel,
    appVariant: device.build.variant,
    ...withoutAbsent({ versionCode: info.versionCode, signatureHash: info.signatureHash }),
    features: collectTVFeatures(),
  };
}

/** The full form, by which the server recognises a device that has lost its storage. */
export async function collectDeviceInfoForBackendAsync(): Promise<BackendDeviceInfo> {
  const [installationTime, deviceBind] = await Promise.all([
    deviceIdentity.readInstallationTime(),
    deviceBindPersistence.getOrCreateDeviceBind(),
  ]);
  return {
    ...collectDeviceInfoForBackend(),
    ...withoutAbsent({ app_installation_time: installationTime, device_bind: deviceBind }),
  };
}

/** All zeros when the device can't tell. */
export async function collectStorageInfo(): Promise<StorageInfo> {
  const [freeSpace, totalSpace] = (await guarded(log.debug, 'Espaço em disco desconhecido', () =>
    Promise.all([device.files.freeSpace(), device.files.totalSpace()]),
  )) ?? [0, 0];
  const usedSpace = totalSpace - freeSpace;
  const usedPercentage = totalSpace > 0 ? Math.round((usedSpace / totalSpace) * 10000) / 100 : 0;
  return { totalSpace, freeSpace, usedSpace, usedPercentage };
}

function versionCodeOf(nativeBuild: string | null): number | null {
  const digits = /^\d+/.exec(nativeBuild ?? '');
  return digits ? Number(digits[0]) || null : null;
}
