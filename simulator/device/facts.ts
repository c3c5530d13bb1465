/*
 * Puts together the description of the simulated television from fixed values, the project's
 * version and two entries of the system folder. Those two are written on the first call and read
 * back on later ones.
 */
import { randomBytes } from 'node:crypto';

import project from '../../package.json';
import type { DeviceFacts } from '../../src/platform/browser/protocol';
import type { EntryFolder } from './EntryFolder';
import { PACKAGE_NAME } from './native/PackageInstaller';

/** Who this television is. It stays the same one for as long as its folder exists. */
export function readFacts(system: EntryFolder): DeviceFacts {
  const { version } = project;
  // The id stands for both entries, because they are written together. Its 8 random bytes become
  // 16 hexadecimal digits.
  if (system.get('android-id') === null) {
    system.setMany([
      ['android-id', randomBytes(8).toString('hex')],
      ['installed-at', new Date().toISOString()],
    ]);
  }
  // startedAt is the time of this call, unlike installedAt, so a caller that needs one start time
  // has to keep the result instead of calling again.
  return {
    build: {
      variant: String(process.env['APP_VARIANT'] ?? 'development'),
      packageId: PACKAGE_NAME,
      logicVersion: version,
      nativeVersion: version,
      nativeBuild: '1',
    },
    hardware: {
      isTelevision: true,
      brand: 'Quenvaris',
      model: 'Simulated TV',
      osVersion: '12',
      osBuildFingerprint: 'quenvaris/simulated/tv:12/SIM1/1:user/release-keys',
      osBuildId: 'SIM1',
      osInternalBuildId: '1',
      deviceType: 'tv',
      name: 'Simulated TV',
      totalMemory: 1024 ** 3,
      androidId: system.get('android-id') ?? '',
      installedAt: system.get('installed-at') ?? '',
      startedAt: new Date().toISOString(),
    },
    channel: null,
    update: null,
    runtimeVersion: version,
    documentDirectory: 'file:///documents/',
    cacheDirectory: 'file:///cache/',
    scene: 'player',
    androidApiLevel: 31,
    hasWifiControl: true,
    hasKeyService: true,
    hasUploadServer: true,
    isWifiJoined: true,
    dateAheadMs: 0,
  };
}
