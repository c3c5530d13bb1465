/*
 * Puts the native USB module behind calls that can be made whether or not the package has it. The
 * module is looked up once, when the service is built, and stays null if it is absent or lacks a
 * required method. Most calls go through ask(), which turns a missing module, a missing method or
 * a failure into the neutral answer its caller chose. A scan talks to the module directly where it
 * wants to tell the error, and reports trouble beside the files it found. Mount events pass
 * through listen(), which stamps them and hands back the way to leave.
 */
import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import { device, type NativeServiceEvents, type NativeServices, type USBStorageModule } from '../../platform';
import { getLogger } from '../logging/getLogger';
import {
  clearIntentionalSystemActivity,
  isForeground,
  markIntentionalSystemActivity,
  SYSTEM_QUESTION_MS,
} from '../supervision/appLifecycle';
import { canRunFeature } from '../supervision/degradationPolicy';
import { toUSBMediaFile, type USBDevice, type USBMediaFile } from './usbMediaTypes';

const log = getLogger('usb-storage');

/**
 * If one of these is missing, the whole module counts as absent. The other methods are optional,
 * and are looked for when they are called.
 */
const REQUIRED = [
  'getConnectedUSBs',
  'listMediaFiles',
  'checkPath',
  'checkStoragePermission',
  'requestStoragePermission',
] as const;
/**
 * Has to contain every name in REQUIRED: the required ones are searched for among the methods
 * found through this list, so a name left out here would make each module look incomplete.
 */
const KNOWN = [
  'getConnectedUSBs',
  'getConnectedUSBsWithRetry',
  'listMediaFiles',
  'checkPath',
  'checkStoragePermission',
  'requestStoragePermission',
  'getDeviceInfo',
  'runUSBDiagnostics',
  'startUSBPolling',
  'stopUSBPolling',
  'isPollingActive',
] as const;

const MISSING = 'USB module not available';

/** What systems keep on a stick for themselves. A Mac writes a "._" twin beside each file, which is no picture. */
const HIDDEN = /\/(\.[^/]*|\$RECYCLE\.BIN|RECYCLER)(\/|$)/i;

export interface USBScanResult {
  device: USBDevice;
  /** By their names. */
  medias: USBMediaFile[];
  /** What the television has listed. */
  totalScanned: number;
  /**
   * Can be filled although medias is not empty: a refused permission is noted, and the scan goes
   * on.
   */
  errors: string[];
}

interface USBMountRecord {
  path: string;
  /** In milliseconds since the epoch. */
  timestamp: number;
  event: 'mounted' | 'unmounted';
}

type MountListener = (record: USBMountRecord) => void;
/**
 * What the method's promise resolves to. NonNullable is there for the optional methods, whose type
 * includes undefined.
 */
type Answer<Method extends keyof USBStorageModule> = Awaited<
  ReturnType<NonNullable<USBStorageModule[Method]>>
>;

/** The package's service for USB sticks. Nothing here rejects: without an answer, each call gives one that is neutral. */
export class USBStorageServiceClass {
  /**
   * Settled in the constructor; a module that turned up later would not be noticed.
   */
  private readonly module: USBStorageModule | null;

  constructor(private readonly services: NativeServices = device.nativeServices) {
    this.module = findModule(services);
  }

  isModuleAvailable(): boolean {
    return this.module !== null;
  }

  /**
   * The neutral answer also says canRequest: false, so a check that failed doesn't lead to a
   * question on the screen.
   */
  checkStoragePermission(): Promise<Answer<'checkStoragePermission'>> {
    return this.ask(
      'checkStoragePermission',
      { granted: false, sdkVersion: 0, canRequest: false },
      {
        done: 'Storage permission check',
        failed: 'Failed to check storage permission',
        missing: `${MISSING} for permission check`,
      },
    );
  }

  /** The system's question may lie in front of the player until somebody finds the remote control. */
  async requestStoragePermission(): Promise<Answer<'requestStoragePermission'>> {
    // Before the question is put, because it can push the player into the background, and that
    // must already count as intended.
    if (this.module) markIntentionalSystemActivity(SYSTEM_QUESTION_MS);
    // The status tells a failed call ('error') from a package without the module
    // ('module_unavailable').
    const answer = await this.ask(
      'requestStoragePermission',
      { granted: false, status: this.module ? 'error' : 'module_unavailable' },
      {
        done: 'Storage permission request result',
        failed: 'Failed to request storage permission',
        missing: `${MISSING} for permission request`,
      },
    );
    // Refused for good, the system doesn't even ask.
    if (this.module && isForeground()) clearIntentionalSystemActivity();
    return answer;
  }

  /** Asks whoever is there, if need be. */
  async ensureStoragePermission(): Promise<boolean> {
    if (!this.module) return false;
    // Asked first, so that nobody sees a question when the permission is already there.
    const { granted, canRequest, sdkVersion } = await this.checkStoragePermission();
    if (granted) {
      log.debug('Storage permission already granted');
      return true;
    }
    // Also the way out after a failed check, whose sdkVersion is then 0.
    if (!canRequest) {
      log.warn('Cannot request storage permission', { sdkVersion });
      return false;
    }
    log.info('Requesting storage permission...');
    const answer = await this.requestStoragePermission();
    if (answer.granted) log.info('Storage permission granted after request');
    else log.warn('Storage permission denied', { status: answer.status });
    return answer.granted;
  }

  /** Null when the television doesn't say. That is no word of a stick having gone. */
  async findDevices(): Promise<USBDevice[] | null> {
    // If the call with retries fails, the answer is null; the plain method is used only where this
    // one doesn't exist.
    if (this.module?.getConnectedUSBsWithRetry) {
      return this.ask('getConnectedUSBsWithRetry', null, {
        done: 'Found USB devices (with retry)',
        failed: 'Failed to get USB devices with retry',
      });
    }
    if (this.module) log.warn('getConnectedUSBsWithRetry not available, using standard method');
    return this.ask('getConnectedUSBs', null, {
      done: 'Found USB devices',
      failed: 'Failed to get USB devices',
    });
  }

  /**
   * Turns "no answer" into "no sticks". Whoever has to tell a removed stick from silence needs
   * findDevices().
   */
  async getConnectedDevicesWithRetry(): Promise<USBDevice[]> {
    return (await this.findDevices()) ?? [];
  }

  getConnectedDevices(): Promise<USBDevice[]> {
    return this.ask('getConnectedUSBs', [], {
      done: 'Found USB devices',
      failed: 'Failed to get USB devices',
    });
  }

  getDeviceInfo(): Promise<Answer<'getDeviceInfo'> | null> {
    return this.ask('getDeviceInfo', null, { done: 'Device info', failed: 'Failed to get device info' });
  }

  /**
   * False stands for a refusal as well as for a failure or a missing method; the log tells which.
   */
  startPolling(): Promise<boolean> {
    return this.ask('startUSBPolling', false, {
      done: 'USB polling started',
      failed: 'Failed to start USB polling',
    });
  }

  stopPolling(): Promise<boolean> {
    return this.ask('stopUSBPolling', false, {
      done: 'USB polling stopped',
      failed: 'Failed to stop USB polling',
    });
  }

  isPollingActive(): Promise<boolean> {
    return this.ask('isPollingActive', false, {
      done: 'USB polling state',
      failed: 'Failed to get USB polling state',
    });
  }

  runDiagnostics(): Promise<Answer<'runUSBDiagnostics'> | null> {
    return this.ask('runUSBDiagnostics', null, {
      done: 'USB diagnostics',
      failed: 'Failed to run USB diagnostics',
    });
  }

  getUsbHostState(): Promise<Answer<'getUsbHostState'> | null> {
    return this.ask('getUsbHostState', null, {
      done: 'USB host state',
      failed: 'Failed to get USB host state',
    });
  }

  /** Null when the television doesn't say. */
  checkPath(path: string): Promise<Answer<'checkPath'> | null> {
    // Without a text for success, only failures and missing methods are logged.
    return this.ask('checkPath', null, { failed: 'Failed to check USB path' }, path);
  }

  /**
   * Lists those methods that KNOWN names; others the module may have are left out.
   */
  diagnoseAvailability(): { isAvailable: boolean; methods: string[] } {
    return { isAvailable: this.module !== null, methods: this.module ? methodsOf(this.module) : [] };
  }

  async scanDevice(device: USBDevice): Promise<USBScanResult> {
    const { module } = this;
    // For a scan that ends early: its one error takes the place of whatever was noted before.
    const nothing = (error: string) => ({ device, medias: [], totalScanned: 0, errors: [error] });
    if (!module) return nothing(MISSING);
    // Comes before the first question to the module, so that safe mode puts no load on the
    // television.
    if (!canRunFeature('usbScan')) return nothing('USB scan suprimido: app em modo degradado');

    // Kept outside the try block, so that what was gathered before a failure is still returned.
    const medias: USBMediaFile[] = [];
    const errors: string[] = [];
    let totalScanned = 0;
    try {
      // Whoever opens the dialog has been asked; a scan must not put a question in front of the player.
      if (!(await this.checkStoragePermission()).granted) {
        log.warn('Storage permission not granted, scan may fail');
        // Not the end of the scan: whether the stick can be read is decided by checkPath() below.
        errors.push('Storage permission not granted');
      }
      // Called on the module and not through ask(), so that a rejection lands in the catch block
      // and its text reaches the caller. ask() would swallow it and give null.
      const { exists, isReadable } = await module.checkPath(device.path);
      if (!exists || !isReadable) {
        log.warn('USB path not accessible', { path: device.path, exists, isReadable });
        return nothing('USB path not accessible');
      }
      const entries = await module.listMediaFiles(device.path);
      // Counted before the hidden files are dropped: of "a.jpg", "b.jpg" and "._a.jpg" it counts
      // three, and medias gets two.
      totalScanned = entries.length;
      log.info('Scanning USB device', { path: device.path, totalScanned });
      for (const entry of entries) {
        // Only the part after the mount path is tested, so a stick mounted at "/mnt/.usb" isn't
        // hidden as a whole. "/mnt/.usb/._a.jpg" leaves "/._a.jpg", which is dropped, and so is
        // what lies in a folder like "/.Trashes". "/a.b.jpg" stays, since the dot has to follow a
        // slash.
        if (!HIDDEN.test(entry.path.slice(device.path.length))) medias.push(toUSBMediaFile(entry));
      }
      log.info('USB scan complete', { label: device.label, count: medias.length, totalScanned });
    } catch (error) {
      log.error('USB scan failed', { error: errorText(error) });
      // A permission noted earlier stays in front of this one, and the result is still returned
      // below.
      errors.push(errorText(error));
    }
    // One collator for the whole sort, as building one per comparison is slow. Digits are compared
    // as characters, so "10.jpg" comes before "2.jpg".
    const { compare } = new Intl.Collator();
    medias.sort((a, b) => compare(a.filename, b.filename));
    return { device, medias, totalScanned, errors };
  }

  /** These return the way to leave. */
  onUSBMounted(listener: MountListener): () => void {
    return this.listen('USB_MOUNTED', listener);
  }

  onUSBUnmounted(listener: MountListener): () => void {
    return this.listen('USB_UNMOUNTED', listener);
  }

  onUSBEvent(listener: MountListener): () => void {
    // Two separate subscriptions, so the function returned has to end both.
    const releases = [this.onUSBMounted(listener), this.onUSBUnmounted(listener)];
    return () => releases.forEach((release) => release());
  }

  private listen(
    name: Extract<keyof NativeServiceEvents, `USB_${string}`>,
    listener: MountListener,
  ): () => void {
    // The log further down cuts off the last two letters: "mounted" becomes "mount", "unmounted"
    // becomes "unmount".
    const event = name === 'USB_MOUNTED' ? 'mounted' : 'unmounted';
    // Given back when nothing was subscribed, so that callers can leave without checking.
    const nothing = () => undefined;
    if (!this.module) {
      log.warn(`Cannot register USB ${event.slice(0, -2)} listener - module not available`);
      return nothing;
    }
    // Wrapped in a function so that guardedSync can catch a subscription that throws.
    const subscribe = () =>
      this.services.on(name, ({ path }) => {
        log.info(`USB ${event} event`, { path });
        // The time is taken when the event arrives here; the native event is read for its path
        // alone.
        listener({ path, timestamp: Date.now(), event });
      });
    return guardedSync(log.error, 'Failed to listen to USB events', subscribe) ?? nothing;
  }

  /**
   * The one way to the module for calls that must not reject. The arguments are typed as unknown,
   * so the compiler doesn't check them against the method.
   */
  private async ask<Method extends keyof USBStorageModule, Neutral>(
    method: Method,
    neutral: Neutral,
    texts: { done?: string; failed: string; missing?: string },
    ...args: unknown[]
  ): Promise<Answer<Method> | Neutral> {
    if (!this.module) {
      log.warn(texts.missing ?? MISSING);
      return neutral;
    }
    // The cast admits undefined, because optional methods can be absent.
    const call = this.module[method] as ((...args: unknown[]) => Promise<Answer<Method>>) | undefined;
    if (!call) {
      log.warn(`${method} not available`);
      return neutral;
    }
    try {
      // The method was taken off its object, so apply() gives it back its receiver. The await has
      // to stay inside the try block, or a rejection would pass by the catch.
      const answer = await call.apply(this.module, args);
      // Lists are logged by their length only, which keeps long ones out of the log.
      if (texts.done) log.info(texts.done, Array.isArray(answer) ? { count: answer.length } : { answer });
      return answer;
    } catch (error) {
      log.error(texts.failed, { error: errorText(error) });
      return neutral;
    }
  }
}

/** Newer logic can run on a package that lacks the service, or some of it. */
function findModule(services: NativeServices): USBStorageModule | null {
  // A lookup that throws is logged and then treated like a module that isn't there.
  const module = guardedSync(log.error, 'Error checking USB module availability', () =>
    services.find('USBStorageModule'),
  );
  if (!module) {
    log.warn('USB native module not available (possibly OTA update)');
    return null;
  }
  const methods = methodsOf(module);
  if (!REQUIRED.every((name) => methods.includes(name))) {
    log.warn('USB native module incomplete - missing required methods');
    return null;
  }
  log.info('USB module available with methods', { count: methods.length, methods: methods.join(', ') });
  return module;
}

/**
 * Has to stand above the instance made below: its constructor gets here through findModule(), and
 * a const can't be used before its line has run.
 */
const methodsOf = (module: Partial<USBStorageModule>): string[] =>
  KNOWN.filter((name) => typeof module[name] === 'function');

/**
 * Built on import, so the module is looked up then, and the answer of isUSBModuleAvailable() is
 * fixed from there on.
 */
export const USBStorageService = new USBStorageServiceClass();

export const isUSBModuleAvailable = (): boolean => USBStorageService.isModuleAvailable();
