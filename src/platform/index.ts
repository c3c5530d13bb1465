import type {
  ApplicationState,
  GlobalErrors,
  Intents,
  KeepAwake,
  Permissions,
  RemoteControl,
  Splash,
  SteadyTimers,
} from './application';
import type { Digests, RandomSource } from './crypto';
import { current } from './current';
import type { Files } from './files';
import type { BuildFacts, Display, HardwareFacts } from './hardware';
import type { NativeServices } from './nativeServices';
import type { Network, Wifi } from './network';
import type { AudioPlayers, Images, VideoFrames, VideoPlayers } from './players';
import type { KeyValueStore, SecureStore } from './storage';
import type { HttpTransport, SocketOpener } from './transport';
import type { Updater } from './updater';

export type * from './application';
export type * from './crypto';
export * from './files';
export type * from './hardware';
export type * from './nativeServices';
export type * from './network';
export * from './NoAnswer';
export type * from './players';
export type * from './storage';
export * from './transport';
export type * from './updater';

/** Everything that the player asks of the device it runs on. Every asynchronous call settles. */
export interface Device {
  readonly storage: KeyValueStore;
  readonly secureStorage: SecureStore;
  readonly files: Files;
  readonly digests: Digests;
  readonly random: RandomSource;
  readonly http: HttpTransport;
  readonly openSocket: SocketOpener;
  readonly network: Network;
  /** Throws on a package that was built without it. */
  readonly openWifi: () => Wifi;
  readonly applicationState: ApplicationState;
  readonly timers: SteadyTimers;
  readonly intents: Intents;
  readonly permissions: Permissions;
  readonly globalErrors: GlobalErrors;
  readonly splash: Splash;
  readonly keepAwake: KeepAwake;
  readonly remoteControl: RemoteControl;
  readonly updater: Updater;
  readonly build: BuildFacts;
  readonly hardware: HardwareFacts;
  readonly display: Display;
  readonly nativeServices: NativeServices;
  readonly videoPlayers: VideoPlayers;
  readonly audioPlayers: AudioPlayers;
  /** Null on a package that was built without them. */
  readonly videoFrames: VideoFrames | null;
  readonly images: Images;
}

/** The device this code runs on: a television, a browser page, or the memory of a unit test. */
export const device: Device = current;
