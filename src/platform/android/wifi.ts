import WifiManager from 'react-native-wifi-reborn';

import type { Wifi, WifiReading } from '../network';
import { answerOf } from './answerOf';

const READING_MS = 5000;

const NO_NETWORK: WifiReading = { ssid: null, bssid: null, ip: null, signal: null, frequency: null };

/** Missing on a package that was built without it. */
const nativeModule: typeof WifiManager | undefined = WifiManager;

export function openAndroidWifi(): Wifi {
  if (!nativeModule) throw new Error('Native module WifiManager is missing');
  return androidWifi;
}

const androidWifi: Wifi = {
  isEnabled: () => answerOf('isWifiEnabled', WifiManager.isEnabled()),
  setEnabled: (enabled) => WifiManager.setEnabled(enabled),
  async rescan() {
    // Fails on a television without Wi-Fi, where the module's scan would end the whole process.
    await answerOf('isWifiEnabled', WifiManager.isEnabled());
    // Refused, it answers with a sentence.
    const answer: unknown = await answerOf('rescan', WifiManager.reScanAndLoadWifiList());
    return Array.isArray(answer) ? answer : null;
  },
  lastScan: () => answerOf('lastScan', WifiManager.loadWifiList()),
  async connect(ssid, password, { isWep, isHidden }) {
    await answerOf('connect', WifiManager.connectToProtectedSSID(ssid, password, isWep, isHidden));
  },
  disconnect: () => answerOf('disconnect', WifiManager.disconnect()),
  async current() {
    // While it still tries a password, the system names the network as if it were in use.
    if (!(await reading('connectionStatus', WifiManager.connectionStatus()))) return NO_NETWORK;
    const ssid = await reading('ssid', WifiManager.getCurrentWifiSSID());
    const [bssid, ip, signal, frequency] = await Promise.all([
      // Asked for it without a network, the module ends the whole process.
      ssid === null ? null : reading('bssid', WifiManager.getBSSID()),
      reading('ip', WifiManager.getIP()),
      reading('signal', WifiManager.getCurrentSignalStrength()),
      reading('frequency', WifiManager.getFrequency()),
    ]);
    return { ssid, bssid, ip, signal, frequency };
  },
};

const reading = <T>(name: string, answer: Promise<T>): Promise<T | null> =>
  answerOf(name, answer, READING_MS).catch(() => null);
