/** What a scan says of a network, as a person reads it. */
import type { WifiScanEntry } from '../../platform';

export type SignalQuality = 'excellent' | 'good' | 'fair' | 'weak';
type WifiBand = '2.4GHz' | '5GHz' | 'unknown';

export interface WifiNetwork {
  SSID: string;
  BSSID: string;
  /** In dBm. */
  level: number;
  /** In MHz. */
  frequency: number;
  capabilities: string;
  isSecure: boolean;
  isConnected: boolean;
  signalPercentage: number;
  signalQuality: SignalQuality;
  band: WifiBand;
}

export function parseNetwork(entry: WifiScanEntry, currentSSID: string | null): WifiNetwork {
  const { SSID = '', BSSID = '', level = -100, frequency = 0, capabilities = '' } = entry;
  return {
    SSID,
    BSSID,
    level,
    frequency,
    capabilities,
    isSecure: isNetworkSecure(capabilities),
    isConnected: SSID === currentSSID,
    signalPercentage: levelToPercentage(level),
    signalQuality: getSignalQuality(level),
    band: getBand(frequency),
  };
}

export const isNetworkSecure = (capabilities: string): boolean => /WPA|WEP|PSK/.test(capabilities);

export const levelToPercentage = (level: number): number => Math.min(Math.max(2 * (level + 100), 0), 100);

export function getSignalQuality(level: number): SignalQuality {
  if (level > -50) return 'excellent';
  if (level > -60) return 'good';
  return level > -70 ? 'fair' : 'weak';
}

export function getBand(frequency: number): WifiBand {
  if (frequency >= 2400 && frequency < 2500) return '2.4GHz';
  return frequency >= 5000 && frequency < 6000 ? '5GHz' : 'unknown';
}
