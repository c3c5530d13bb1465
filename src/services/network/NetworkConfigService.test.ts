import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../platform/current';
import { NetworkConfigServiceClass } from './NetworkConfigService';
import { NetworkFeatureDetection } from './networkFeatureDetection';
import { parseNetwork } from './wifiNetwork';

const createService = () => new NetworkConfigServiceClass(device, new NetworkFeatureDetection(device));

beforeEach(() => {
  vi.useFakeTimers();
  device.wifi.heal();
  Object.assign(device.wifi, { isPresent: true, isThrottled: false, joined: 'Loja' });
  Object.assign(device.permissions, { isGranted: true, questions: 0 });
  device.intents.androidApiLevel = 28;
  device.wifi.networks = [
    { SSID: 'Vizinho', level: -80, capabilities: '[WPA2-PSK-CCMP][ESS]', password: 'dele' },
    { SSID: 'Loja', level: -45, capabilities: '[WPA2-PSK-CCMP][ESS]', password: 'segredo' },
    { SSID: '  ', level: -30, capabilities: '[ESS]' },
    { SSID: '', level: -35, capabilities: '[WPA2-PSK-CCMP][ESS]' },
    { SSID: 'Visitantes', level: -60, capabilities: '[ESS]' },
  ];
});

afterEach(() => {
  vi.useRealTimers();
});

/** The result of what takes its time. */
const inTime = async <T>(work: Promise<T>, ms = 120_000): Promise<T> => {
  await vi.advanceTimersByTimeAsync(ms);
  return work;
};

test.each([
  [28, true, { canConnectProgrammatically: true, canScanNetworks: true, canSuggestNetworks: false }],
  [31, true, { canConnectProgrammatically: false, canScanNetworks: true, canSuggestNetworks: true }],
  [28, false, { canConnectProgrammatically: false, canScanNetworks: false, canSuggestNetworks: false }],
])('on API level %s with the package %s it can do so much', async (level, isPresent, expected) => {
  device.intents.androidApiLevel = level;
  device.wifi.isPresent = isPresent;
  device.wifi.hang('isEnabled');
  const service = createService();
  await inTime(service.initialize(), 2000);
  expect(service.getCapabilities()).toMatchObject(expected);
});

test.each([
  [-49, 2412, { signalQuality: 'excellent', signalPercentage: 100, band: '2.4GHz' }],
  [-50, 5180, { signalQuality: 'good', signalPercentage: 100, band: '5GHz' }],
  [-60, 6000, { signalQuality: 'fair', signalPercentage: 80, band: 'unknown' }],
  [-70, 0, { signalQuality: 'weak', signalPercentage: 60, band: 'unknown' }],
  [-110, 0, { signalQuality: 'weak', signalPercentage: 0 }],
])('a network at %s dBm and %s MHz', (level, frequency, expected) => {
  expect(parseNetwork({ SSID: 'Loja', level, frequency }, null)).toMatchObject(expected);
});

test('lists what is near, the strongest first, also when the system refuses to scan or never answers', async () => {
  const service = createService();
  const names = async () =>
    (await inTime(service.scanNetworks(), 15_000)).map(
      ({ SSID, isSecure, isConnected }) => `${SSID}${isSecure ? ' *' : ''}${isConnected ? ' <' : ''}`,
    );
  const expected = ['Loja * <', 'Visitantes', 'Vizinho *'];
  expect(await names()).toEqual(expected);
  device.wifi.isThrottled = true;
  expect(await names()).toEqual(expected);
  device.wifi.hang('rescan');
  expect(await names()).toEqual(expected);
});

test('without the permission there is no list, and somebody has been asked once', async () => {
  device.permissions.isGranted = false;
  device.permissions.answer = 'denied';
  await expect(createService().scanNetworks()).rejects.toThrow('Permissao de localizacao necessaria');
  expect(device.permissions.questions).toBe(1);
});

test('joins a network, and says so when the password is wrong', async () => {
  const service = createService();
  expect(await inTime(service.connectToNetwork('Vizinho', 'dele'))).toEqual({
    success: true,
    method: 'programmatic',
  });
  expect(await inTime(service.connectToNetwork('Loja', 'errada'))).toEqual({
    success: false,
    error: 'Error: Failed to connect with Loja',
    fallbackAvailable: true,
  });
});

test.each<[string, string, 'joined in this run' | 'known to the system', string | null]>([
  ['one of this run', 'Vizinho', 'joined in this run', 'Vizinho'],
  ['an open one', 'Visitantes', 'known to the system', 'Visitantes'],
  ['one that only the system knows', 'Vizinho', 'known to the system', null],
])('a failed attempt leads back to the network before, when that is %s', async (_, before, how, after) => {
  const service = createService();
  await inTime(service.scanNetworks());
  if (how === 'joined in this run') await inTime(service.connectToNetwork(before, 'dele'));
  device.wifi.joined = before;

  const result = await inTime(service.connectToNetwork('Loja', 'errada'));
  expect(device.wifi.joined).toBe(after);
  expect(result.success).toBe(false);
  expect('error' in result && result.error.includes(`A TV ficou sem a rede "${before}"`)).toBe(
    after === null,
  );
});

test('a failed attempt doesn’t lead into a stranger’s open network with the name of the shop’s', async () => {
  device.wifi.networks = [{ SSID: 'Loja', level: -40, capabilities: '[ESS]' }, ...device.wifi.networks];
  const service = createService();
  await inTime(service.scanNetworks());
  await inTime(service.connectToNetwork('Vizinho', 'errada'));
  expect(device.wifi.joined).toBe(null);
});

test('an attempt that never ends is given up, and the network before is still in use', async () => {
  device.wifi.hang('connect');
  const result = await inTime(createService().connectToNetwork('Vizinho', 'dele'), 30_000);
  expect(result).toMatchObject({ success: false, error: 'Error: A conexao nao terminou. Tente novamente.' });
  expect(device.wifi.joined).toBe('Loja');
});

test('newer systems join in their settings, and an unopened one doesn’t keep the kiosk away', async () => {
  device.intents.androidApiLevel = 31;
  const service = createService();
  expect(await inTime(service.connectToNetwork('Vizinho', 'dele'))).toMatchObject({ method: 'settings' });
  expect(device.intents.opened).toEqual(['android.settings.WIFI_SETTINGS']);

  device.applicationState.change('active');
  await vi.advanceTimersByTimeAsync(2000);
  ['WIFI_SETTINGS', 'WIRELESS_SETTINGS', 'SETTINGS'].forEach((name) =>
    device.intents.missing.add(`android.settings.${name}`),
  );
  expect(await inTime(service.connectToNetwork('Vizinho', 'dele'))).toMatchObject({
    error: 'Could not connect or open settings',
  });
});

test('a television that can’t tell isn’t in airplane mode', async () => {
  const service = createService();
  device.network.isInAirplaneMode = true;
  expect(await service.isAirplaneModeEnabled()).toBe(true);
  device.network.failure = new Error('Native module ExpoNetwork is missing');
  expect(await service.isAirplaneModeEnabled()).toBe(false);
  Object.assign(device.network, { isInAirplaneMode: false, failure: null });
});
