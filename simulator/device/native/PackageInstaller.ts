import { existsSync, readFileSync } from 'node:fs';

import * as v from 'valibot';

import type { InstallCapabilities } from '../../../src/platform/nativeServices';
import type { DeviceFolder } from '../DeviceFolder';
import type { EntryFolder } from '../EntryFolder';

export const INSTALLER_MOODS = ['accepts', 'refuses', 'hangs', 'does nothing'] as const;
export type InstallerMood = (typeof INSTALLER_MOODS)[number];

const SIGNATURE = 'a5'.repeat(32);
export const PACKAGE_NAME = 'com.quenvaris.app';
const PACKAGE_BYTES = 1_200_000;

const PackageFacts = v.object({
  name: v.string(),
  version: v.string(),
  versionCode: v.number(),
  signature: v.string(),
});
type PackageFacts = v.InferOutput<typeof PackageFacts>;

const LastResult = v.object({ status: v.string(), message: v.string(), at: v.number() });

/** A file that the simulated installer takes for a package, as large as the player expects one to be at least. */
export function buildPackage(facts: Partial<PackageFacts> & Pick<PackageFacts, 'versionCode'>): Buffer {
  const whole = { name: PACKAGE_NAME, version: `1.${facts.versionCode}.0`, signature: SIGNATURE, ...facts };
  const file = Buffer.alloc(PACKAGE_BYTES, '\n');
  file.write(JSON.stringify(whole));
  return file;
}

/** The television's installer, in the mood that somebody has chosen for it. */
export class PackageInstaller {
  readonly signature = SIGNATURE;

  constructor(
    private readonly device: DeviceFolder,
    private readonly system: EntryFolder,
  ) {}

  get mood(): InstallerMood {
    const stored = this.system.get('installer-mood');
    return INSTALLER_MOODS.find((mood) => mood === stored) ?? 'accepts';
  }

  set mood(mood: InstallerMood) {
    this.system.setMany([['installer-mood', mood]]);
  }

  /** The package that was installed last; null for the one that the television came with. */
  get installed(): PackageFacts | null {
    const text = this.system.get('installed-package');
    return text === null ? null : v.parse(PackageFacts, JSON.parse(text));
  }

  capabilities(): InstallCapabilities {
    return {
      currentVersionCode: this.installed?.versionCode ?? 1,
      signatureSha256: SIGNATURE,
      supportedAbis: ['arm64-v8a', 'armeabi-v7a'],
      canSilentInstall: true,
      isDeviceOwner: true,
    };
  }

  /** Each package that is offered has a number of its own: a television remembers the ones that have failed. */
  takeVersionCode(): number {
    const last = Number(this.system.get('offered-package') ?? 0);
    const next = Math.max(this.capabilities().currentVersionCode, last) + 1;
    this.system.setMany([['offered-package', String(next)]]);
    return next;
  }

  /** True when the player must start anew, on the new package. */
  async install(address: string): Promise<boolean> {
    const file = this.device.resolve(address);
    if (!existsSync(file)) throw new Error(`No package at '${address}'`);
    const facts = v.parse(PackageFacts, JSON.parse(readFileSync(file, 'utf8')));
    if (facts.name !== PACKAGE_NAME || facts.signature !== SIGNATURE) {
      throw new Error('The package has another name or certificate than the installed one');
    }
    switch (this.mood) {
      case 'hangs':
        return new Promise(() => undefined);
      case 'does nothing':
        return false;
      case 'refuses':
        this.answer('4', 'INSTALL_FAILED_INVALID_APK');
        return false;
      case 'accepts':
        this.system.setMany([['installed-package', JSON.stringify(facts)]]);
        this.answer('0', 'INSTALL_SUCCEEDED');
        return true;
    }
  }

  lastResult(): v.InferOutput<typeof LastResult> | null {
    const text = this.system.get('last-install');
    return text === null ? null : v.parse(LastResult, JSON.parse(text));
  }

  clearLastResult(): void {
    this.system.removeMany(['last-install']);
  }

  private answer(status: string, message: string): void {
    this.system.setMany([['last-install', JSON.stringify({ status, message, at: Date.now() })]]);
  }
}
