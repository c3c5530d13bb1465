/** Which of the package's native services are there, and which features that leaves. */
import { guarded } from '../../lib/guarded';
import { SingleFlight } from '../../lib/SingleFlight';
import { device, type NativeServices, type NativeServiceTable } from '../../platform';
import { getLogger } from '../logging/getLogger';

type NativeServiceName = keyof NativeServiceTable;

export interface NativeModuleFlags {
  tvKeyEvent: boolean;
  pixelCopyScreenshot: boolean;
  usbStorage: boolean;
  nativeUpdate: boolean;
  remoteAdb: boolean;
  localUploadServer: boolean;
  appHeartbeat: boolean;
}

export interface CapabilityFeatures {
  settingsBlocking: boolean;
  nativeKeyInterception: boolean;
  screenshotCapture: boolean;
  usbMediaPlayback: boolean;
  secretCombos: boolean;
  updateManager: boolean;
  nativeAppUpdate: boolean;
  remoteTerminal: boolean;
  radio: boolean;
  narrationSync: boolean;
  localMediaUpload: boolean;
  nativeWatchdog: boolean;
}

export interface DetectedCapabilities {
  initialized: true;
  /** Milliseconds since the epoch. */
  initializedAt: number;
  nativeModules: NativeModuleFlags & { tvKeyEventVersion?: string };
  features: CapabilityFeatures;
  isDevelopment: boolean;
  appVersion: string | null;
  runtimeVersion: string | null;
}

interface NativeModuleOrigin {
  name: NativeServiceName;
  description: string;
  /** The date of the first package that has it. */
  addedInBuild: string;
}

const log = getLogger('app-capabilities');

/** Looks afresh at every call. */
export function collectNativeModuleFlags(
  services: NativeServices = device.nativeServices,
): NativeModuleFlags {
  return {
    tvKeyEvent: isPresent('TVKeyEventModule', services),
    pixelCopyScreenshot: isPresent('PixelCopyScreenshot', services),
    usbStorage: isPresent('USBStorageModule', services),
    nativeUpdate: isPresent('NativeUpdateModule', services),
    remoteAdb: isPresent('RemoteAdbModule', services),
    localUploadServer: isPresent('LocalUploadServer', services),
    appHeartbeat: isPresent('AppHeartbeat', services),
  };
}

/** @public Asked afresh each time, for whoever needs a single service. */
export const isTVKeyEventModuleAvailable = () => isPresent('TVKeyEventModule');
/** @public */
export const isPixelCopyAvailable = () => isPresent('PixelCopyScreenshot');
/** @public */
export const isUSBStorageAvailable = () => isPresent('USBStorageModule');
/** @public */
export const isNativeUpdateAvailable = () => isPresent('NativeUpdateModule');
/** @public */
export const isRemoteAdbModuleAvailable = () => isPresent('RemoteAdbModule');

export class AppCapabilities {
  private detected: DetectedCapabilities | null = null;
  private readonly detection = new SingleFlight<DetectedCapabilities>();

  constructor(private readonly services: NativeServices = device.nativeServices) {}

  /** Detects once, then gives what it found. */
  async detectCapabilities(): Promise<DetectedCapabilities> {
    return this.detected ?? this.detection.run(() => this.detect());
  }

  getCapabilities(): DetectedCapabilities | null {
    return this.detected;
  }

  isFeatureAvailable(feature: keyof CapabilityFeatures): boolean {
    if (this.detected) return this.detected.features[feature];
    return feature === 'secretCombos' || feature === 'updateManager';
  }

  getCapabilitiesInfo(): string {
    if (!this.detected) return 'Capabilities not initialized';
    const { nativeModules, features } = this.detected;
    const state = (available: boolean) => (available ? '✅ Available' : '❌ Not Available');
    return [
      '=== App Capabilities ===',
      'Native Modules:',
      `  - TVKeyEventModule: ${state(nativeModules.tvKeyEvent)}`,
      `  - PixelCopyScreenshot: ${state(nativeModules.pixelCopyScreenshot)}`,
      `  - USBStorageModule: ${state(nativeModules.usbStorage)}`,
      'Features:',
      `  - Settings Blocking: ${state(features.settingsBlocking)} (requires TVKeyEventModule)`,
      `  - Key Interception: ${state(features.nativeKeyInterception)} (requires TVKeyEventModule)`,
      `  - Screenshot: ${state(features.screenshotCapture)} (requires PixelCopyScreenshot)`,
      `  - USB Media: ${state(features.usbMediaPlayback)} (requires USBStorageModule)`,
      `  - Secret Combos: ${state(features.secretCombos)} (always available)`,
      `  - Update Manager: ${state(features.updateManager)} (always available)`,
      '='.repeat(24),
    ].join('\n');
  }

  resetCapabilitiesCache(): void {
    this.detected = null;
  }

  private async detect(): Promise<DetectedCapabilities> {
    log.info('Detecting app capabilities...');
    const modules = collectNativeModuleFlags(this.services);
    const tvKeyEventVersion = await guarded(log.debug, 'TVKeyEventModule version unknown', () =>
      this.services.find('TVKeyEventModule')?.getVersion?.(),
    );
    const features = featuresOf(modules);
    const { localUploadServer: _upload, appHeartbeat: _heartbeat, ...firstModules } = modules;
    log.info('Capabilities detected', {
      ...firstModules,
      tvKeyEventVersion: tvKeyEventVersion ?? 'N/A',
      settingsBlocking: features.settingsBlocking,
      nativeKeyInterception: features.nativeKeyInterception,
      screenshotCapture: features.screenshotCapture,
      usbMediaPlayback: features.usbMediaPlayback,
      secretCombos: features.secretCombos,
      updateManager: features.updateManager,
    });
    this.warnOfMissingModules();
    this.detected = {
      initialized: true,
      initializedAt: Date.now(),
      nativeModules: { ...modules, ...(tvKeyEventVersion !== undefined && { tvKeyEventVersion }) },
      features,
      isDevelopment: false,
      appVersion: null,
      runtimeVersion: null,
    };
    return this.detected;
  }

  private warnOfMissingModules(): void {
    const missing = getNativeModuleRegistry().filter(({ name }) => !isPresent(name, this.services));
    if (missing.length === 0) return;
    log.warn(`${missing.length} native module(s) NOT available`, {
      missing,
      impact: 'Features depending on these modules will be disabled',
      solution: 'Rebuild APK and reinstall on TV',
    });
  }
}

export const appCapabilities = new AppCapabilities();

export function getNativeModuleRegistry(): readonly NativeModuleOrigin[] {
  return [
    {
      name: 'TVKeyEventModule',
      description: 'Remote-control key interception and blocking',
      addedInBuild: '2026-01-28',
    },
    {
      name: 'PixelCopyScreenshot',
      description: 'Hardware-accelerated screen capture',
      addedInBuild: '2025-12-18',
    },
    {
      name: 'USBStorageModule',
      description: 'USB storage detection and media file scanning',
      addedInBuild: '2026-01-29',
    },
    {
      name: 'NativeUpdateModule',
      description: 'Installation of a new native package, silent or assisted',
      addedInBuild: '2026-06-07',
    },
    {
      name: 'RemoteAdbModule',
      description: 'Local shell for the remote terminal',
      addedInBuild: '2026-06-08',
    },
    {
      name: 'LocalUploadServer',
      description: 'LAN web server for uploads from a phone',
      addedInBuild: '2026-08-04',
    },
    {
      name: 'AppHeartbeat',
      description:
        'Native watchdog heartbeat that restarts the application after a crash or out-of-memory kill',
      addedInBuild: '2026-06-20',
    },
  ];
}

function isPresent(name: NativeServiceName, services: NativeServices = device.nativeServices): boolean {
  try {
    return services.find(name) !== null;
  } catch {
    // A package that can't even be asked is one without the service.
    return false;
  }
}

function featuresOf(modules: NativeModuleFlags): CapabilityFeatures {
  return {
    settingsBlocking: modules.tvKeyEvent,
    nativeKeyInterception: modules.tvKeyEvent,
    screenshotCapture: modules.pixelCopyScreenshot,
    usbMediaPlayback: modules.usbStorage,
    secretCombos: true,
    updateManager: true,
    nativeAppUpdate: modules.nativeUpdate,
    remoteTerminal: modules.remoteAdb,
    radio: true,
    narrationSync: true,
    localMediaUpload: modules.localUploadServer,
    nativeWatchdog: modules.appHeartbeat,
  };
}
