/** Asks the server whether it knows this device from an earlier pairing, as after a wiped storage. */
import { errorText } from '../../lib/errorText';
import { asRecord } from '../../lib/records';
import { type PairingResult, readPairingResult, readWireField } from '../auth/authTokenResponse';
import { deviceIdentity, type DeviceIdentity } from '../device/deviceIdentity';
import { classifyCoverage, hasAnyIdentifier, toWireFormat } from '../device/hardwareIdentity';
import { HttpError } from '../http/HttpError';
import { httpService, type HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import { deviceBindPersistence, type DeviceBindPersistence } from './deviceBindPersistence';

export interface RecoveredPairing extends PairingResult {
  /** How many recoveries the server has counted for this device. */
  recoveryCount: number;
}

const log = getLogger('tv-recovery');

export class TvRecoveryService {
  constructor(
    private readonly identity: Pick<DeviceIdentity, 'collectHardwareIdentityAsync'> = deviceIdentity,
    private readonly bind: Pick<DeviceBindPersistence, 'getOrCreateDeviceBind'> = deviceBindPersistence,
    private readonly http: Pick<HttpService, 'postJson'> = httpService,
  ) {}

  /** Null when the server knows no earlier pairing; rejects when it had no answer, and is worth asking again. */
  async tryRecoverPairingByDevice(): Promise<RecoveredPairing | null> {
    const request = await this.describeDevice();
    if (!request) return null;
    try {
      const pairing = readPairing(await this.http.postJson('/api/auth/tv/recover-by-device', request));
      log.info('tvRecovery.success', { tvId: pairing.tvId, recoveryCount: pairing.recoveryCount });
      return pairing;
    } catch (error) {
      if (error instanceof HttpError && error.isFromApi && error.status === 404) {
        log.info('tvRecovery.miss');
        return null;
      }
      log.warn('tvRecovery.failed', { error: errorText(error) });
      throw error;
    }
  }

  /** Null when the device can't be told from others of its make. */
  private async describeDevice(): Promise<Record<string, unknown> | null> {
    const identity = await this.identity.collectHardwareIdentityAsync();
    if (!hasAnyIdentifier(identity)) {
      log.info('tvRecovery.skipped.no_identifiers');
      return null;
    }
    const { brand, model, platformId } = identity;
    log.debug('tvRecovery.identity_collected', {
      coverage: classifyCoverage(identity),
      hasPlatformId: platformId !== undefined,
      hasBuildFingerprint: identity.osBuildFingerprint !== undefined,
      hasInstallationTime: identity.appInstallationTime !== undefined,
    });
    if (!platformId) return skip('tvRecovery.skipped.invalid_platform_id');
    if (!brand) return skip('tvRecovery.skipped.invalid_brand');
    if (!model) return skip('tvRecovery.skipped.invalid_model');
    const deviceBind = await this.bind.getOrCreateDeviceBind();
    return { ...toWireFormat(identity), ...(deviceBind !== null && { device_bind: deviceBind }) };
  }
}

export const tvRecoveryService = new TvRecoveryService();

function skip(reason: string): null {
  log.info(reason);
  return null;
}

function readPairing(answer: unknown): RecoveredPairing {
  const pairing = readPairingResult(answer);
  if (!pairing?.tvId || !pairing.refreshToken) throw new Error('tvRecovery.response.malformed');
  const count = readWireField(asRecord(answer), 'recoveryCount', 'recovery_count');
  return { ...pairing, recoveryCount: typeof count === 'number' ? count : 0 };
}
