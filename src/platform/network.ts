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
}

export interface WifiNetwork {
  SSID?: string;
  BSSID?: string;
  /** In dBm. */
  level?: number;
  frequency?: number;
  capabilities?: string;
}

/** The device's WiFi adapter. Missing on devices that don't let an application steer it. */
export interface Wifi {
  isEnabled(): Promise<boolean>;
  setEnabled(enabled: boolean): void;
  /** Null when the system refuses to scan so soon after the last scan. */
  rescan(): Promise<WifiNetwork[] | null>;
  lastScan(): Promise<WifiNetwork[]>;
  connect(
    ssid: string,
    password: string | null,
    options: { isWep: boolean; isHidden: boolean },
  ): Promise<void>;
  disconnect(): Promise<boolean>;
  /** The network in use; the name may come in quotes. */
  current(): Promise<{ ssid: string; bssid: string; ip: string; signal: number; frequency: number }>;
}
