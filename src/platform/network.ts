export interface NetworkReading {
  isConnected: boolean;
  /** Null while the device is still finding out. */
  isInternetReachable: boolean | null;
  type: 'wifi' | 'ethernet' | 'cellular' | 'none' | 'other';
  cellularGeneration?: string;
  /** Signal strength in percent. */
  strength?: number;
  ipAddress?: string;
}

export interface Network {
  /** May reject. */
  read(): Promise<NetworkReading>;
  /** Calls back on every change, and on some devices with the present state first; returns the way to stop. */
  subscribe(listener: (reading: NetworkReading) => void): () => void;
  /** May reject, as on a package that can't tell. */
  isAirplaneModeEnabled(): Promise<boolean>;
}

/** One access point, as a scan finds it. */
export interface WifiScanEntry {
  SSID?: string;
  BSSID?: string;
  /** In dBm. */
  level?: number;
  /** In MHz. */
  frequency?: number;
  /** How it is protected, in the system's words. */
  capabilities?: string;
}

/** Null is what can't be read: the system keeps much of it to itself while its location service is off. */
export interface WifiReading {
  /** May come in quotes. */
  ssid: string | null;
  bssid: string | null;
  ip: string | null;
  /** In dBm. */
  signal: number | null;
  /** In MHz. */
  frequency: number | null;
}

/** The device's WiFi adapter. Every call may reject, with a text that names the location service when that is off. */
export interface Wifi {
  isEnabled(): Promise<boolean>;
  setEnabled(enabled: boolean): void;
  /** Null when the system refuses to scan so soon after the last scan. */
  rescan(): Promise<WifiScanEntry[] | null>;
  lastScan(): Promise<WifiScanEntry[]>;
  /** Forgets what the system knows of the network first. Without a password the network is taken for an open one. */
  connect(ssid: string, password: string, options: { isWep: boolean; isHidden: boolean }): Promise<void>;
  disconnect(): Promise<boolean>;
  /** The network in use. Never rejects. */
  current(): Promise<WifiReading>;
}
