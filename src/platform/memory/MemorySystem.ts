/*
 * Stands in for the system services around the player, with state in memory that a test sets
 * directly or through methods such as `change`, `resize` and `crash`. Network and display keep a
 * current value, replace it first and then tell their listeners, so a listener that asks again
 * gets the new one. Digests and random bytes are real, computed by Node, until `available` is
 * turned off. The build and hardware facts come from functions, which make a fresh object for each
 * caller to alter.
 */
import { createHash, randomBytes } from 'node:crypto';

import { Listeners } from '../../lib/Listeners';
import type { GlobalErrors, KeepAwake, Splash } from '../application';
import type { DigestAlgorithm, Digests, RandomSource } from '../crypto';
import type { BuildFacts, Display, HardwareFacts, WindowSize } from '../hardware';
import { NamedEvents } from '../NamedEvents';
import type { NativeServiceEvents, NativeServices, NativeServiceTable } from '../nativeServices';
import type { Network, NetworkReading } from '../network';
import { uncaught } from '../uncaught';

type Mutable<T> = { -readonly [Key in keyof T]: T[Key] };

export class MemoryDigests implements Digests {
  available = true;

  async hex(algorithm: DigestAlgorithm, text: string): Promise<string> {
    if (!this.available) throw new Error('This device has no digests');
    // Node's name has no hyphen: 'SHA-256' becomes 'SHA256'. Only the first hyphen is removed.
    return createHash(algorithm.replace('-', '')).update(text).digest('hex');
  }
}

export class MemoryRandom implements RandomSource {
  available = true;

  bytes(count: number): Uint8Array {
    if (!this.available) throw new Error('This device has no secure random source');
    // The copy makes it a plain Uint8Array instead of Node's Buffer, whose `slice` and `toString`
    // behave differently.
    return new Uint8Array(randomBytes(count));
  }
}

export class MemoryNetwork implements Network {
  /** Set to make every question reject. */
  failure: Error | null = null;
  isInAirplaneMode = false;
  private reading: NetworkReading = { isConnected: true, isInternetReachable: true, type: 'ethernet' };
  private readonly listeners = new Listeners<[NetworkReading]>(uncaught);

  async read(): Promise<NetworkReading> {
    if (this.failure) throw this.failure;
    return this.reading;
  }

  /** Tells the present state at once, before the caller has the way to stop. */
  subscribe(listener: (reading: NetworkReading) => void): () => void {
    // `failure` plays no part here. If the listener throws, the error reaches the subscriber and
    // the listener isn't added.
    listener(this.reading);
    return this.listeners.add(listener);
  }

  async isAirplaneModeEnabled(): Promise<boolean> {
    if (this.failure) throw this.failure;
    return this.isInAirplaneMode;
  }

  change(change: Partial<NetworkReading>): void {
    // A new object, so readings handed out earlier stay as they were. Fields not named keep their
    // value: `{ isConnected: false }` alone leaves `isInternetReachable` true.
    this.reading = { ...this.reading, ...change };
    this.listeners.tell(this.reading);
  }
}

/** A television tells these of its window, too. */
const DENSITY = { scale: 2, fontScale: 1 };

export class MemoryDisplay implements Display {
  private current: WindowSize = { width: 1920, height: 1080, ...DENSITY };
  private readonly listeners = new Listeners<[WindowSize]>(uncaught);

  size(): WindowSize {
    return this.current;
  }

  subscribe(listener: (size: WindowSize) => void): () => void {
    return this.listeners.add(listener);
  }

  resize(size: WindowSize): void {
    // The density comes last and wins: a size given with scale 1 is still stored and told with
    // scale 2.
    this.current = { ...size, ...DENSITY };
    this.listeners.tell(this.current);
  }
}

export class MemoryNativeServices extends NamedEvents<NativeServiceEvents> implements NativeServices {
  /** The application package has none until a test puts them here. */
  readonly provided: Partial<NativeServiceTable> = {};

  find<Name extends keyof NativeServiceTable>(name: Name): NativeServiceTable[Name] | null {
    return this.provided[name] ?? null;
  }
}

export const memoryBuild = (): Mutable<BuildFacts> => ({
  variant: null,
  packageId: 'com.quenvaris.app',
  logicVersion: '1.0.0',
  nativeVersion: '1.0.0',
  nativeBuild: '1',
});

export const memoryHardware = (): Mutable<HardwareFacts> => ({
  isTelevision: true,
  brand: 'Memory',
  model: 'Test TV',
  osVersion: '12',
  osBuildFingerprint: 'memory/test/tv:12/1:user/release-keys',
  osBuildId: 'TEST.1',
  osInternalBuildId: '1',
  deviceType: 'tv',
  name: 'Test TV',
  totalMemory: 1024 ** 3,
  androidId: () => '0123456789abcdef',
  installedAt: async () => new Date('2024-01-01T00:00:00Z'),
  uptime: async () => 3_600_000,
});

export class MemoryGlobalErrors implements GlobalErrors {
  /** What the system does about an error that it is told of as a fatal one. */
  endLogic = (): void => undefined;
  /**
   * There is one place: a later handler replaces the earlier one.
   */
  private handler: Parameters<GlobalErrors['handleUncaught']>[0] | null = null;
  private readonly rejections = new Listeners<[unknown]>(uncaught);

  handleUncaught(handler: Parameters<GlobalErrors['handleUncaught']>[0]): void {
    this.handler = handler;
  }

  onUnhandledRejection(listener: (reason: unknown) => void): () => void {
    return this.rejections.add(listener);
  }

  crash(error: unknown, isFatal = true): void {
    // Handed to the handler, which thereby decides whether `endLogic` runs. Without a handler a
    // fatal error runs it at once, and one that isn't fatal does nothing.
    const previous = (isStillFatal: boolean) => isStillFatal && this.endLogic();
    if (this.handler) this.handler(error, isFatal, previous);
    else previous(isFatal);
  }

  reject(reason: unknown): void {
    this.rejections.tell(reason);
  }
}

export class MemorySplash implements Splash {
  isShown = true;

  async hold(): Promise<void> {}

  async hide(): Promise<void> {
    this.isShown = false;
  }
}

export class MemoryKeepAwake implements KeepAwake {
  isLit = false;
  private readonly tags = new Set<string>();

  async acquire(tag: string): Promise<void> {
    // Tags form a set, so acquiring one twice still takes a single release.
    if (this.tags.size === 0) this.isLit = true;
    this.tags.add(tag);
  }

  async release(tag: string): Promise<void> {
    // An unknown tag changes nothing, since `delete` then returns false.
    if (this.tags.delete(tag) && this.tags.size === 0) this.isLit = false;
  }

  /** The system makes the window anew, and forgets what it had promised to the one before. */
  forget(): void {
    // The tags stay. With 'a' still held, acquiring 'b' doesn't light the screen again; that takes
    // releasing both and acquiring anew.
    this.isLit = false;
  }
}
