import type { PermissionAnswer, Permissions } from '../application';
import type { Wifi, WifiReading, WifiScanEntry } from '../network';
import { Breakable } from './Breakable';

export interface MemoryWifiNetwork extends WifiScanEntry {
  SSID: string;
  /** An open one has none. */
  password?: string;
}

const DISCONNECTED: WifiReading = { ssid: null, bssid: null, ip: null, signal: null, frequency: null };

export class MemoryWifi extends Breakable<'isEnabled' | 'rescan' | 'lastScan' | 'connect'> implements Wifi {
  /** False on a package that was built without it. */
  isPresent = true;
  isThrottled = false;
  /** Without it, the system tells nothing of any network. */
  isLocationOn = true;
  networks: MemoryWifiNetwork[] = [];
  /** The name of the network in use. */
  joined: string | null = null;

  readonly open = (): Wifi => {
    if (!this.isPresent) throw new Error('Native module WifiManager is missing');
    return this;
  };

  isEnabled(): Promise<boolean> {
    return this.read('isEnabled', '', () => true);
  }

  setEnabled(enabled: boolean): void {
    if (!enabled) this.joined = null;
  }

  rescan(): Promise<WifiScanEntry[] | null> {
    return this.read('rescan', '', () => {
      const found = this.scan();
      return this.isThrottled ? null : found;
    });
  }

  lastScan(): Promise<WifiScanEntry[]> {
    return this.read('lastScan', '', () => this.scan());
  }

  /** As on a television, a wrong password costs the network that was in use. */
  connect(ssid: string, password: string): Promise<void> {
    return this.read('connect', ssid, () => {
      this.needLocation();
      this.joined = null;
      const network = this.networks.find(({ SSID }) => SSID === ssid);
      if (!network || (network.password ?? '') !== password)
        throw new Error(`Failed to connect with ${ssid}`);
      this.joined = ssid;
    });
  }

  async disconnect(): Promise<boolean> {
    this.joined = null;
    return true;
  }

  async current(): Promise<WifiReading> {
    const network = this.networks.find(({ SSID }) => SSID === this.joined);
    if (!network) return DISCONNECTED;
    const { SSID, BSSID = null, level = -100, frequency = 0 } = network;
    const name = this.isLocationOn ? { ssid: SSID, bssid: BSSID } : { ssid: null, bssid: null };
    return { ...name, ip: '192.168.0.10', signal: level, frequency };
  }

  private scan(): WifiScanEntry[] {
    this.needLocation();
    return this.networks.map(({ password: _password, ...entry }) => ({
      ...entry,
      SSID: entry.SSID || '(hidden SSID)',
    }));
  }

  private needLocation(): void {
    if (!this.isLocationOn) throw new Error('Location service is turned off');
  }
}

export class MemoryPermissions implements Permissions {
  isGranted = true;
  /** What whoever is asked says, each time. */
  answer: PermissionAnswer = 'granted';
  questions = 0;

  async hasFineLocation(): Promise<boolean> {
    return this.isGranted;
  }

  async requestFineLocation(): Promise<PermissionAnswer> {
    this.questions += 1;
    this.isGranted = this.answer === 'granted';
    return this.answer;
  }
}
