import type { Device } from '../index';
import type { BuildFacts, HardwareFacts } from '../hardware';
import { MemoryDisk } from './MemoryDisk';
import { MemoryFiles } from './MemoryFiles';
import { MemoryApplicationState, MemoryIntents, MemoryTimers } from './MemoryForeground';
import { MemoryKeyValueStore } from './MemoryKeyValueStore';
import { MemoryAudioPlayers, MemoryImages, MemoryVideoFrames, MemoryVideoPlayers } from './MemoryPlayers';
import { MemoryRemoteControl } from './MemoryRemoteControl';
import { MemorySecureStore } from './MemorySecureStore';
import { MemoryServer } from './MemoryServer';
import { MemorySockets } from './MemorySockets';
import {
  memoryBuild,
  memoryHardware,
  MemoryDigests,
  MemoryDisplay,
  MemoryGlobalErrors,
  MemoryKeepAwake,
  MemoryNativeServices,
  MemoryNetwork,
  MemoryRandom,
  MemorySplash,
} from './MemorySystem';
import { MemoryUpdater } from './MemoryUpdater';
import { MemoryPermissions, MemoryWifi } from './MemoryWifi';
import { Power } from './Power';
import { Thread } from './Thread';

export interface MemoryDeviceOptions {
  build?: Partial<BuildFacts>;
  hardware?: Partial<HardwareFacts>;
  /** What an earlier device left behind. */
  contents?: Contents;
  updater?: MemoryUpdater;
}

interface Contents {
  storage: ReadonlyMap<string, string>;
  secureStorage: ReadonlyMap<string, string>;
  disk: MemoryDisk;
}

/**
 * A television in memory, exact and immediate, for unit tests. What a test can do to it:
 *
 *     device.storage.fail('set')                 every `set` rejects; also on secureStorage and files, with
 *                                                { only: 'key or path', times: 1, error: 'text' }
 *     device.storage.hang('get')                 never answers; `heal()` takes back every fail and hang
 *     device.sharedThread.callMs = 50            most calls wait for each other, and each takes so long; bytesPerMs for
 *                                                digests; one that hangs holds up all others; run(work, { ms }) joins
 *     device.storage.entries                     the Map behind it, to look into or to damage; a television that can't
 *                                                open its store at once loses all of it: clear()
 *     device.secureStorage.isPresent = false     no secure store;  device.digests.available = false: no digests
 *     device.files.put(path, content)            a file behind the player's back;  fillDisk(): ENOSPC from now on
 *     device.server.answer(url, { body: {…} })   answers `http` and downloads; also a pattern and a function of the
 *                                                request; hang(url), isReachable = false, requests;
 *                                                loseLine() and deadAddresses = 1 try the client's patience
 *     device.sockets.newest.accept()             then receive(data), sent, fail(), end(code, reason)
 *     device.network.change({ isConnected: false });  device.applicationState.change('background')
 *     device.intents.refusesReturn = true        the player stays behind what lies in front of it;  keepAwake.forget()
 *     device.wifi.networks = [{ SSID: 'Loja', password: '…' }], joined, isThrottled, isPresent, hang('connect')
 *     device.permissions.isGranted = false       and answer = 'denied'
 *     device.nativeServices.provided.AppHeartbeat = {…};  device.nativeServices.emit(event, payload)
 *     device.remoteControl.press('left')         somebody is there
 *     device.globalErrors.crash(error)           nobody catches it;  reject(reason)
 *     device.updater.offer = { id: 'new' }       the server has newer logic, and isWithheld: it doesn't hand it out yet
 *     device.build.variant = 'development'       build, hardware and updater facts are plain fields
 *     device.videoPlayers.created[0].finish()    also fail(message), load(duration); the same on audioPlayers
 *     device.videoFrames.hang('frame', { only })  also fail, and asked
 *     device.restart()                           a new device on what this one has stored
 *     await device.losePower(2, () => work())    does the work until the power goes during its third write (with
 *                                                { halve: true } half of a file's text is written); gives the
 *                                                restarted device
 *
 * The device that a module takes by default in a test is `current` of `platform/current`; `reset()` empties
 * its stores, heals them, and forgets answers and sockets.
 */
export class MemoryDevice implements Device {
  private readonly power = new Power();
  readonly server = new MemoryServer();
  readonly sockets = new MemorySockets();

  readonly storage: MemoryKeyValueStore;
  readonly secureStorage: MemorySecureStore;
  readonly files: MemoryFiles;
  readonly digests = new MemoryDigests();
  readonly random = new MemoryRandom();
  readonly http = this.server.send;
  readonly openSocket = this.sockets.open;
  readonly network = new MemoryNetwork();
  readonly wifi = new MemoryWifi(this.power);
  readonly openWifi = this.wifi.open;
  readonly permissions = new MemoryPermissions();
  readonly applicationState = new MemoryApplicationState();
  readonly timers = new MemoryTimers(this.applicationState);
  /**
   * Secrets, files, the films' sources, the updater and most other calls of modules take turns on it. What only begins
   * there, as a download does, keeps nobody waiting afterwards.
   */
  readonly sharedThread = new Thread('modules', this.timers);
  /** The key-value store's own. */
  readonly storageThread = new Thread('storage', this.timers);
  readonly intents = new MemoryIntents(this.applicationState);
  readonly globalErrors = new MemoryGlobalErrors();
  readonly splash = new MemorySplash();
  readonly keepAwake = new MemoryKeepAwake();
  readonly remoteControl = new MemoryRemoteControl();
  readonly updater: MemoryUpdater;
  readonly build = memoryBuild();
  readonly hardware = memoryHardware();
  readonly display = new MemoryDisplay();
  readonly nativeServices = new MemoryNativeServices();
  readonly videoPlayers = new MemoryVideoPlayers();
  readonly audioPlayers = new MemoryAudioPlayers();
  readonly videoFrames: MemoryVideoFrames;
  readonly images = new MemoryImages();

  constructor({ build, hardware, contents, updater = new MemoryUpdater() }: MemoryDeviceOptions = {}) {
    this.updater = updater;
    this.updater.thread = this.sharedThread;
    Object.assign(this.build, build);
    Object.assign(this.hardware, hardware);
    this.storage = new MemoryKeyValueStore(this.power, this.storageThread, new Map(contents?.storage));
    const disk = new MemoryDisk(contents?.disk);
    this.secureStorage = new MemorySecureStore(
      this.power,
      this.sharedThread,
      new Map(contents?.secureStorage),
      disk,
    );
    this.files = new MemoryFiles(this.power, this.sharedThread, this.server, disk);
    this.videoFrames = new MemoryVideoFrames(this.power, this.files);
  }

  restart(): MemoryDevice {
    const restarted = new MemoryDevice({
      build: this.build,
      hardware: this.hardware,
      updater: this.updater.restart(),
      contents: {
        storage: this.storage.entries,
        secureStorage: this.secureStorage.entries,
        disk: this.files.disk,
      },
    });
    const { callMs, bytesPerMs } = this.sharedThread;
    Object.assign(restarted.sharedThread, { callMs, bytesPerMs });
    // It is still the same package.
    Object.assign(restarted.nativeServices.provided, this.nativeServices.provided);
    return restarted;
  }

  async losePower(
    writesBefore: number,
    work: () => unknown,
    options: { halve?: boolean } = {},
  ): Promise<MemoryDevice> {
    this.power.failAfter(writesBefore, options);
    await Promise.race([work(), this.power.outage]);
    this.power.cut();
    return this.restart();
  }

  reset(): void {
    this.storage.empty();
    this.secureStorage.empty();
    this.files.empty();
    this.server.reset();
    this.sockets.reset();
  }
}

export const createMemoryDevice = (options?: MemoryDeviceOptions) => new MemoryDevice(options);
