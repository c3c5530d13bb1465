import { guarded, guardedSync } from '../../lib/guarded';
import { SingleFlight } from '../../lib/SingleFlight';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { device, type HardwareFacts } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { cleanIdentifier, cleanPlatformId, type HardwareIdentity } from './hardwareIdentity';

const MIN_NAME_LENGTH = 1;
const MIN_BUILD_LENGTH = 3;

const log = getLogger('device-identity');

/** Reads the hardware's identifiers from the device. */
export class DeviceIdentity {
  /** Undefined until it was read, null where the device can't tell. */
  private installationTime: number | null | undefined;
  private readonly reading = new SingleFlight<number | null>();

  constructor(private readonly hardware: HardwareFacts = device.hardware) {}

  /** Holds the installation time only when that has been read before. */
  collectHardwareIdentity(): HardwareIdentity {
    const { hardware } = this;
    const androidId = guardedSync(log.warn, 'readPlatformId.failed', () => hardware.androidId());
    return withoutAbsent({
      brand: cleanIdentifier(hardware.brand, MIN_NAME_LENGTH),
      model: cleanIdentifier(hardware.model, MIN_NAME_LENGTH),
      platformId: cleanPlatformId(androidId ?? null),
      osBuildFingerprint: cleanIdentifier(hardware.osBuildFingerprint, MIN_BUILD_LENGTH),
      osBuildId: cleanIdentifier(hardware.osBuildId, MIN_BUILD_LENGTH),
      osInternalBuildId: cleanIdentifier(hardware.osInternalBuildId, MIN_BUILD_LENGTH),
      appInstallationTime: this.installationTime,
    });
  }

  async collectHardwareIdentityAsync(): Promise<HardwareIdentity> {
    await this.readInstallationTime();
    return this.collectHardwareIdentity();
  }

  /** Milliseconds since the epoch, or null where the device can't tell; read once. */
  async readInstallationTime(): Promise<number | null> {
    if (this.installationTime !== undefined) return this.installationTime;
    return this.reading.run(async () => {
      const installedAt = await guarded(log.warn, 'readInstallationTime.failed', () =>
        this.hardware.installedAt(),
      );
      const time = installedAt?.getTime() ?? Number.NaN;
      this.installationTime = Number.isFinite(time) && time > 0 ? time : null;
      return this.installationTime;
    });
  }
}

export const deviceIdentity = new DeviceIdentity();
