import { existsSync } from 'node:fs';

import * as v from 'valibot';

import type { InstallCapabilities } from '../../../src/platform/nativeServices';
import type { DeviceFolder } from '../DeviceFolder';
import type { EntryFolder } from '../EntryFolder';

const LAST_RESULT = 'last-install';
const LastResult = v.object({ status: v.string(), message: v.string(), at: v.number() });

/** Says what an installer would say, and installs nothing. */
export class PackageInstaller {
  constructor(
    private readonly device: DeviceFolder,
    private readonly system: EntryFolder,
  ) {}

  readonly signature = 'a5'.repeat(32);

  capabilities(versionCode: number): InstallCapabilities {
    return {
      currentVersionCode: versionCode,
      signatureSha256: this.signature,
      supportedAbis: ['arm64-v8a', 'armeabi-v7a'],
      canSilentInstall: false,
      isDeviceOwner: false,
    };
  }

  install(address: string): void {
    if (!existsSync(this.device.resolve(address))) throw new Error(`No package at '${address}'`);
    const result = {
      status: 'cancelled',
      message: 'The simulated television keeps its package',
      at: Date.now(),
    };
    this.system.setMany([[LAST_RESULT, JSON.stringify(result)]]);
  }

  lastResult(): v.InferOutput<typeof LastResult> | null {
    const text = this.system.get(LAST_RESULT);
    return text === null ? null : v.parse(LastResult, JSON.parse(text));
  }

  clearLastResult(): void {
    this.system.removeMany([LAST_RESULT]);
  }
}
