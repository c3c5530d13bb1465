import { errorText } from '../../lib/errorText';
import { failAfter } from '../../lib/failAfter';
import { guarded } from '../../lib/guarded';
import { SingleFlight } from '../../lib/SingleFlight';
import { device, type Device, type NetworkReading, type Wifi, type WifiScanEntry } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { LocationPermission, type LocationPermissionStatus } from './LocationPermission';
import {
  apiLevelOf,
  isLegacy,
  networkFeatureDetection,
  type NetworkFeatureStatus,
} from './networkFeatureDetection';
import { SettingsScreens } from './SettingsScreens';
import { WifiJoining } from './WifiJoining';
import { parseNetwork, type WifiNetwork } from './wifiNetwork';

const log = getLogger('network-config-service');

const SCAN_MS = 15_000;

/** What the scan calls a network that keeps its name to itself. Nobody can join it by that. */
const HIDDEN = '(hidden SSID)';

export interface WifiCapabilities {
  canConnectProgrammatically: boolean;
  canToggleWifi: boolean;
  canForgetNetwork: boolean;
  canScanNetworks: boolean;
  canSuggestNetworks: boolean;
  requiresSettingsForConnect: boolean;
  /** The API level. */
  androidVersion: number;
  isLegacyMode: boolean;
}

export interface WifiConnectionInfo {
  ssid: string | null;
  bssid: string | null;
  ip: string | null;
  /** In dBm. */
  signalStrength: number | null;
  /** In MHz. */
  frequency: number | null;
  linkSpeed: null;
  isConnected: boolean;
}

export type WifiConnectResult =
  | { success: true; method: 'programmatic' | 'settings' }
  | { success: false; error: string; fallbackAvailable: boolean };

/** All that the player does with the device's WiFi; what it mustn't do itself is left to the system's settings. */
export class NetworkConfigServiceClass {
  private readonly initializing = new SingleFlight<void>();
  private initialized = false;
  private wifi: Wifi | null = null;
  private joining: WifiJoining | null = null;
  private networks: readonly WifiNetwork[] = [];

  constructor(
    private readonly platform: Pick<Device, 'openWifi' | 'network' | 'intents'> = device,
    private readonly detection = networkFeatureDetection,
    private readonly permission = new LocationPermission(),
    private readonly screens = new SettingsScreens(),
  ) {
    log.info('Service created', { androidApiLevel: this.androidApiLevel, isLegacyMode: this.isLegacyMode() });
  }

  async initialize(): Promise<void> {
    if (!this.initialized) await this.initializing.run(() => this.load());
  }

  isLegacyMode(): boolean {
    return isLegacy(this.androidApiLevel);
  }

  getCapabilities(): WifiCapabilities {
    const isLegacyMode = this.isLegacyMode();
    const hasPackage = this.wifi !== null;
    const isInControl = isLegacyMode && hasPackage;
    return {
      canConnectProgrammatically: isInControl,
      canToggleWifi: isInControl,
      canForgetNetwork: isInControl,
      canScanNetworks: hasPackage,
      canSuggestNetworks: hasPackage && !isLegacyMode,
      requiresSettingsForConnect: !isInControl,
      androidVersion: this.androidApiLevel,
      isLegacyMode,
    };
  }

  isFeatureAvailable = (): boolean => this.detection.isAvailable();
  getFeatureStatus = (): NetworkFeatureStatus | null => this.detection.status();

  checkLocationPermission = (): Promise<LocationPermissionStatus> => this.permission.check();
  requestLocationPermission = (): Promise<LocationPermissionStatus> => this.permission.request();
  ensureLocationPermission = (): Promise<boolean> => this.permission.ensure();

  /** The system's question about the location lies in front of the player. */
  get isAskingForPermission(): boolean {
    return this.permission.isAsking;
  }

  openWifiSettings = (): Promise<boolean> => this.screens.openWifiSettings();
  openLocationSettings = (): Promise<boolean> => this.screens.openLocationSettings();
  openOwnSettings = (): Promise<boolean> => this.screens.openOwnSettings();
  openAirplaneModeSettings = (): Promise<boolean> => this.screens.openAirplaneModeSettings();
  openWifiIpSettings = (): Promise<boolean> => this.screens.openWifiIpSettings();

  /** The strongest first. Rejects, in words for the screen when it is the permission that is missing. */
  async scanNetworks(): Promise<WifiNetwork[]> {
    await this.initialize();
    const { wifi } = this;
    if (!wifi) {
      log.warn('Cannot scan networks: WifiManager not available');
      return [];
    }
    if (!(await this.ensureLocationPermission())) {
      log.warn('Cannot scan networks: Location permission not granted');
      throw new Error(
        'Permissao de localizacao necessaria para buscar redes WiFi. Por favor, conceda a permissao nas configuracoes do sistema.',
      );
    }
    try {
      const entries = await scan(wifi);
      const currentSSID = await this.getCurrentSSID();
      log.info('Networks scanned', { count: entries.length, currentSSID });
      this.networks = entries
        .filter(({ SSID }) => SSID?.trim() && SSID !== HIDDEN)
        .map((entry) => parseNetwork(entry, currentSSID))
        .sort((a, b) => b.level - a.level);
      return [...this.networks];
    } catch (error) {
      log.error('Error scanning networks', { error: errorText(error) });
      throw error;
    }
  }

  async getCurrentSSID(): Promise<string | null> {
    await this.initialize();
    return this.joining?.currentSSID() ?? null;
  }

  /** Never rejects. */
  async getCurrentConnection(): Promise<WifiConnectionInfo> {
    try {
      await this.initialize();
      const { isConnected, ipAddress } = await this.platform.network.read();
      if (!this.wifi) return { ...UNKNOWN, ip: ipAddress ?? null, isConnected };
      const { bssid, ip, signal, frequency } = await this.wifi.current();
      const ssid = await this.getCurrentSSID();
      return { ssid, bssid, ip, signalStrength: signal, frequency, linkSpeed: null, isConnected };
    } catch (error) {
      log.error('Error getting current connection', { error: errorText(error) });
      return UNKNOWN;
    }
  }

  /** Never rejects. After a failure the television is back on its network, or the error says that it isn't. */
  async connectToNetwork(ssid: string, password: string, isHidden = false): Promise<WifiConnectResult> {
    await this.initialize();
    const { joining, androidApiLevel } = this;
    const isLegacyMode = this.isLegacyMode();
    log.info('Attempting connection', { ssid, isLegacyMode, hasPackage: joining !== null, androidApiLevel });
    return joining && isLegacyMode
      ? this.connectLegacy(joining, ssid, password, isHidden)
      : this.connectModern();
  }

  async setWifiEnabled(enabled: boolean): Promise<boolean> {
    await this.initialize();
    if (!this.wifi || !this.isLegacyMode()) {
      log.info('Opening WiFi Settings (programmatic toggle not available)');
      return this.openWifiSettings();
    }
    try {
      this.wifi.setEnabled(enabled);
      log.info(`WiFi ${enabled ? 'enabled' : 'disabled'} programmatically`);
      return true;
    } catch (error) {
      log.error('Error toggling WiFi', { error: errorText(error) });
      return false;
    }
  }

  async disconnect(): Promise<boolean> {
    await this.initialize();
    if (!this.wifi || !this.isLegacyMode()) return this.openWifiSettings();
    try {
      const result = await this.wifi.disconnect();
      log.info('Disconnected programmatically', { result });
      return result;
    } catch (error) {
      log.error('Error disconnecting', { error: errorText(error) });
      return false;
    }
  }

  async isWifiEnabled(): Promise<boolean> {
    await this.initialize();
    return (await this.wifi?.isEnabled().catch(() => false)) ?? false;
  }

  getNetworkState = (): Promise<NetworkReading> => this.platform.network.read();

  /** Never rejects. */
  isAirplaneModeEnabled = (): Promise<boolean> =>
    this.platform.network.isAirplaneModeEnabled().catch(() => false);

  private get androidApiLevel(): number {
    return apiLevelOf(this.platform);
  }

  /** One with a protected namesake counts as protected: a stranger's must not take the place of the shop's. */
  private isOpen(ssid: string): boolean {
    const namesakes = this.networks.filter(({ SSID }) => SSID === ssid);
    return namesakes.length > 0 && namesakes.every(({ isSecure }) => !isSecure);
  }

  private async load(): Promise<void> {
    const { isAvailable, reason } = await this.detection.detect();
    if (isAvailable) {
      this.wifi = this.platform.openWifi();
      this.joining = new WifiJoining(this.wifi);
      log.info('WifiManager loaded successfully');
    } else log.warn('WifiManager not available', { reason });
    this.initialized = true;
    log.info('Service initialized', { isAvailable, reason });
  }

  private async connectLegacy(
    joining: WifiJoining,
    ssid: string,
    password: string,
    isHidden: boolean,
  ): Promise<WifiConnectResult> {
    const previous = await joining.currentSSID();
    const failure = await joining.join(ssid, password, isHidden);
    if (failure === null) {
      log.info('Connected successfully (legacy)', { ssid });
      return { success: true, method: 'programmatic' };
    }
    log.error('Legacy connection error', { ssid, error: failure });
    const isBack = previous === null || (await joining.returnTo(previous, this.isOpen(previous)));
    const error = isBack
      ? failure
      : `${failure}. A TV ficou sem a rede "${previous}": conecte-a de novo ou abra as configuracoes do sistema.`;
    return { success: false, error, fallbackAvailable: true };
  }

  /** Newer systems keep only what was joined in their settings: the player's own network would be gone at its next start. */
  private async connectModern(): Promise<WifiConnectResult> {
    return (await this.openWifiSettings())
      ? { success: true, method: 'settings' }
      : { success: false, error: 'Could not connect or open settings', fallbackAvailable: false };
  }
}

/** What is near, or was at the last scan: the system allows only a few of them, and some never answer. */
async function scan(wifi: Wifi): Promise<WifiScanEntry[]> {
  const inTime = <T>(answer: Promise<T>) =>
    failAfter(answer, SCAN_MS, () => new Error('A busca de redes nao terminou. Tente novamente.'));
  const found = await guarded(log.warn, 'WiFi scan failed, using cached results', () =>
    inTime(wifi.rescan()),
  );
  if (found) {
    log.info('Fresh WiFi scan completed', { count: found.length });
    return found;
  }
  if (found === null) log.warn('WiFi scan throttled by Android, using cached results');
  return inTime(wifi.lastScan());
}

const UNKNOWN: WifiConnectionInfo = {
  ssid: null,
  bssid: null,
  ip: null,
  signalStrength: null,
  frequency: null,
  linkSpeed: null,
  isConnected: false,
};

export const NetworkConfigService = new NetworkConfigServiceClass();
