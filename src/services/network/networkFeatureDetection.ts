/** Whether the package can steer the device's WiFi: older ones were built without that. */
import { errorText } from '../../lib/errorText';
import { failAfter } from '../../lib/failAfter';
import { guarded } from '../../lib/guarded';
import { SingleFlight } from '../../lib/SingleFlight';
import { device, type Device, type Wifi } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('network');

const PROBE_MS = 2000;

/** The last Android version that lets an application join, leave and switch networks by itself. */
const LAST_LEGACY_API_LEVEL = 28;

const REASONS = [
  ['Cannot find module', 'Library not installed (APK needs rebuild)'],
  ['Native module', 'Native module not linked (APK needs rebuild)'],
  ['Invariant Violation', 'Native module initialization failed'],
] as const;

export interface NetworkFeatureStatus {
  isAvailable: boolean;
  isDetected: true;
  /** Why it isn't available. */
  reason: string | null;
  androidVersion: number;
  isLegacyMode: boolean;
}

type Platform = Pick<Device, 'openWifi' | 'intents'>;

/** What isn't Android offers no settings of its own either: it counts as the oldest one. */
export const apiLevelOf = ({ intents }: Platform): number => intents.androidApiLevel ?? 0;

export const isLegacy = (apiLevel: number): boolean => apiLevel <= LAST_LEGACY_API_LEVEL;

export class NetworkFeatureDetection {
  private cached: NetworkFeatureStatus | null = null;
  private readonly detection = new SingleFlight<NetworkFeatureStatus>();

  constructor(private readonly platform: Platform = device) {}

  /** Looks once, and never fails. */
  readonly detect = async (): Promise<NetworkFeatureStatus> =>
    this.cached ??
    this.detection.run(async () => {
      this.cached = await this.perform();
      return this.cached;
    });

  readonly isAvailable = (): boolean => this.cached?.isAvailable ?? false;

  readonly status = (): NetworkFeatureStatus | null => this.cached;

  readonly reset = (): void => {
    this.cached = null;
    this.detection.forget();
  };

  private async perform(): Promise<NetworkFeatureStatus> {
    const androidVersion = apiLevelOf(this.platform);
    const facts = { isDetected: true, androidVersion, isLegacyMode: isLegacy(androidVersion) } as const;
    let wifi: Wifi;
    try {
      wifi = this.platform.openWifi();
    } catch (error) {
      const text = errorText(error);
      const reason = REASONS.find(([part]) => text.includes(part))?.[1] ?? 'Library not available';
      log.warn('Network feature not available', { reason, error: text, androidVersion });
      return { ...facts, isAvailable: false, reason };
    }
    await guarded(log.debug, 'Method call failed but module exists', () =>
      failAfter(wifi.isEnabled(), PROBE_MS, () => new Error(`No answer for ${PROBE_MS} ms`)),
    );
    log.info('Network feature is available', { androidVersion });
    return { ...facts, isAvailable: true, reason: null };
  }
}

export const networkFeatureDetection = new NetworkFeatureDetection();

export const {
  detect: detectNetworkFeature,
  isAvailable: isNetworkFeatureAvailable,
  status: getCachedNetworkFeatureStatus,
  reset: resetNetworkFeatureDetection,
} = networkFeatureDetection;
