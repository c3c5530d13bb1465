import NetInfo, { NetInfoStateType, type NetInfoState } from '@react-native-community/netinfo';
import { requireOptionalNativeModule } from 'expo';
import * as Application from 'expo-application';
import Constants from 'expo-constants';
import { CryptoDigestAlgorithm, digest, getRandomValues } from 'expo-crypto';
import * as Hardware from 'expo-device';
import { AppState, DeviceEventEmitter, Dimensions, NativeModules, Platform } from 'react-native';

import { toHex } from '../../lib/toHex';
import type { ApplicationState } from '../application';
import type { Digests, RandomSource } from '../crypto';
import type { BuildFacts, DeviceKind, Display, HardwareFacts } from '../hardware';
import type { NativeServices, NativeServiceTable } from '../nativeServices';
import type { Network, NetworkReading } from '../network';
import { answerOf } from './answerOf';
import { withLimits } from './withLimits';

const ALGORITHMS = {
  MD5: CryptoDigestAlgorithm.MD5,
  'SHA-1': CryptoDigestAlgorithm.SHA1,
  'SHA-256': CryptoDigestAlgorithm.SHA256,
} as const;

const KINDS: Readonly<Record<Hardware.DeviceType, DeviceKind>> = {
  [Hardware.DeviceType.UNKNOWN]: 'unknown',
  [Hardware.DeviceType.PHONE]: 'phone',
  [Hardware.DeviceType.TABLET]: 'tablet',
  [Hardware.DeviceType.DESKTOP]: 'desktop',
  [Hardware.DeviceType.TV]: 'tv',
};

const NETWORKS: Partial<Record<NetInfoStateType, NetworkReading['type']>> = {
  [NetInfoStateType.wifi]: 'wifi',
  [NetInfoStateType.ethernet]: 'ethernet',
  [NetInfoStateType.cellular]: 'cellular',
  [NetInfoStateType.none]: 'none',
};

export const androidDigests: Digests = {
  available: true,
  // At once: the way made for texts waits behind other modules, and the names of all cached files are digests.
  hex: async (algorithm, text) =>
    toHex(new Uint8Array(await digest(ALGORITHMS[algorithm], new TextEncoder().encode(text)))),
};

export const androidRandom: RandomSource = { bytes: (count) => getRandomValues(new Uint8Array(count)) };

/** What `expo-network` brings with it. Its own JavaScript can't even be loaded on a package without it. */
const networkModule = requireOptionalNativeModule<{ isAirplaneModeEnabledAsync(): Promise<boolean> }>(
  'ExpoNetwork',
);

export const androidNetwork: Network = {
  read: async () => toReading(await answerOf('network', NetInfo.fetch())),
  subscribe: (listener) => NetInfo.addEventListener((state) => listener(toReading(state))),
  async isAirplaneModeEnabled() {
    if (!networkModule) throw new Error('Native module ExpoNetwork is missing');
    return answerOf('isAirplaneModeEnabled', networkModule.isAirplaneModeEnabledAsync());
  },
};

export const androidApplicationState: ApplicationState = {
  get current() {
    return AppState.currentState;
  },
  subscribe(listener) {
    const subscription = AppState.addEventListener('change', listener);
    return () => subscription.remove();
  },
};

export const androidDisplay: Display = {
  size: () => Dimensions.get('window'),
  subscribe(listener) {
    const subscription = Dimensions.addEventListener('change', ({ window }) => listener(window));
    return () => subscription.remove();
  },
};

export const androidBuild: BuildFacts = {
  variant: textOrNull(Constants.expoConfig?.extra?.['APP_VARIANT']),
  packageId: Application.applicationId,
  logicVersion: Constants.expoConfig?.version ?? null,
  nativeVersion: Application.nativeApplicationVersion,
  nativeBuild: Application.nativeBuildVersion,
};

export const androidHardware: HardwareFacts = {
  isTelevision: Platform.isTV,
  brand: Hardware.brand,
  model: Hardware.modelName,
  osVersion: Hardware.osVersion,
  osBuildFingerprint: Hardware.osBuildFingerprint,
  osBuildId: Hardware.osBuildId,
  osInternalBuildId: Hardware.osInternalBuildId,
  deviceType: getDeviceTypeName(Hardware.deviceType),
  name: Hardware.deviceName,
  totalMemory: Hardware.totalMemory,
  androidId: Application.getAndroidId,
  installedAt: () => answerOf('installedAt', Application.getInstallationTimeAsync()),
  uptime: () => answerOf('uptime', Hardware.getUptimeAsync()),
};

const services: Partial<NativeServiceTable> = NativeModules;

export const androidServices: NativeServices = {
  find(name) {
    const service = services[name];
    return service ? withLimits(service) : null;
  },
  on(event, listener) {
    const subscription = DeviceEventEmitter.addListener(event, listener);
    return () => subscription.remove();
  },
};

function getDeviceTypeName(type: Hardware.DeviceType | null): DeviceKind | null {
  return type === null ? null : KINDS[type];
}

function toReading({ type, isConnected, isInternetReachable, details }: NetInfoState): NetworkReading {
  const known: Partial<Record<string, unknown>> = { ...details };
  const { cellularGeneration, strength, ipAddress } = known;
  // Until it has looked, the platform says "unknown" and not connected. Nobody should take that for a lost network.
  const isUnknown = type === NetInfoStateType.unknown;
  return {
    isConnected: isUnknown || (isConnected ?? false),
    isInternetReachable: isUnknown ? null : isInternetReachable,
    type: NETWORKS[type] ?? 'other',
    ...(typeof cellularGeneration === 'string' && { cellularGeneration }),
    ...(typeof strength === 'number' && { strength }),
    ...(typeof ipAddress === 'string' && { ipAddress }),
  };
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}
