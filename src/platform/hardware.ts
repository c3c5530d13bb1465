/** What the build says about itself, readable before anything else is loaded. */
export interface BuildFacts {
  /** `APP_VARIANT` of the build's embedded configuration. */
  readonly variant: string | null;
  /** The name under which the system knows the installed package. */
  readonly packageId: string | null;
  /** The version of the application's logic. */
  readonly logicVersion: string | null;
  /** The version name of the installed package. */
  readonly nativeVersion: string | null;
  /** The version code of the installed package, as text. */
  readonly nativeBuild: string | null;
}

export type DeviceKind = 'phone' | 'tablet' | 'tv' | 'desktop' | 'unknown';

export interface HardwareFacts {
  readonly isTelevision: boolean;
  readonly brand: string | null;
  readonly model: string | null;
  readonly osVersion: string | null;
  readonly osBuildFingerprint: string | null;
  readonly osBuildId: string | null;
  readonly osInternalBuildId: string | null;
  readonly deviceType: DeviceKind | null;
  readonly name: string | null;
  /** In bytes. */
  readonly totalMemory: number | null;
  /** May throw. */
  androidId(): string | null;
  /** May reject. */
  installedAt(): Promise<Date>;
  /** Milliseconds since the device started; may reject. */
  uptime(): Promise<number>;
}

/** The drawing area in layout units, which can be fractions. */
export interface WindowSize {
  width: number;
  height: number;
}

export interface Display {
  size(): WindowSize;
  subscribe(listener: (size: WindowSize) => void): () => void;
}
