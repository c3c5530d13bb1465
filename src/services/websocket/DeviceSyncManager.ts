import { EVENT } from '../../constants/events';
import { guardedSync } from '../../lib/guarded';
import { type BackendDeviceInfo, collectDeviceInfoForBackend } from '../device/deviceInfo';
import { getLogger } from '../logging/getLogger';
import type { Screen } from '../screen';
import type { SocketLink } from './socketTypes';

const log = getLogger('device-sync');

/** Tells the server the screen's profile, but only when it isn't the one told last. */
export class DeviceSyncManager {
  private lastSentSignature: string | null = null;

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'canReport'>,
    private readonly collect: () => BackendDeviceInfo = collectDeviceInfoForBackend,
  ) {}

  /** The server is to be told again, changed or not. */
  reset(): void {
    this.lastSentSignature = null;
  }

  /** True when a profile was sent. */
  syncIfNeeded(reason: string): boolean {
    if (!this.screen.canReport) return false;

    const info = guardedSync(log.warn, 'collectDeviceInfoForBackend falhou — sync adiado', this.collect);
    if (!info) return false;
    const signature = profileSignature(info);
    if (signature === this.lastSentSignature) {
      log.debug('device_sync no-op (perfil inalterado)', { reason });
      return false;
    }

    const accepted = this.link.sendMessage({
      type: EVENT.TV_DEVICE_SYNC,
      data: info,
      timestamp: new Date().toISOString(),
    });
    if (accepted) {
      this.lastSentSignature = signature;
      log.info('device_sync enviado', { reason, hasFeatures: Object.keys(info.features).length > 0 });
    } else {
      log.warn('device_sync não enviado (sendMessage=false)', { reason });
    }
    return accepted;
  }
}

/** Equal for two descriptions whose differences the server need not hear of. */
export function profileSignature(info: BackendDeviceInfo): string {
  const { reported_at: _reportedAt, ...features } = info.features;
  const { appVersion, versionCode, signatureHash, platform_id, model, brand, channel } = info;
  return stableStringify({
    features,
    appVersion,
    versionCode,
    signatureHash,
    platform_id,
    model,
    brand,
    channel,
  });
}

/** JSON text with its keys in order, so that equal values give equal texts. */
export function stableStringify(value: unknown): string {
  if (value === undefined) return 'undefined';
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`;
  const members = Object.entries(value)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${stableStringify(member)}`);
  return `{${members.join(',')}}`;
}
