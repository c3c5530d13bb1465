import type { Device } from '../index';
import { openWebSocket } from '../openWebSocket';
import { browserVideoPlayers } from './BrowserVideoPlayer';
import { DeviceChannel } from './DeviceChannel';
import { pageHttp } from './http';
import {
  openPageSocket,
  ownSocketAddress,
  pageApplicationState,
  pageDigests,
  pageDisplay,
  pageGlobalErrors,
  pageNetwork,
  pageRandom,
  pageUpdater,
} from './page';
import { PageFocus } from './PageFocus';
import { pageRemoteControl } from './pageRemoteControl';
import type { DeviceFacts } from './protocol';
import { remoteFiles } from './remoteFiles';
import { remoteKeyValueStore, remoteSecureStore } from './remoteStores';
import { browserServices } from './services';

export const browserDevice = createBrowserDevice(readFacts());

/** The television that a page plays, together with the simulator's device process. */
function createBrowserDevice(facts: DeviceFacts): Device {
  const channel = new DeviceChannel(() => openWebSocket(ownSocketAddress('/device')));
  const { androidId, installedAt, startedAt, ...hardware } = facts.hardware;
  const nativeServices = browserServices(channel);
  // After them: a key that they swallow doesn't move the focus either.
  new PageFocus();
  return {
    storage: remoteKeyValueStore(channel),
    secureStorage: remoteSecureStore(channel),
    files: remoteFiles(channel, facts),
    digests: pageDigests(channel),
    random: pageRandom,
    http: pageHttp,
    openSocket: openPageSocket,
    network: pageNetwork,
    applicationState: pageApplicationState,
    globalErrors: pageGlobalErrors,
    // The page has no picture of its own before the player's, and the simulated television never sleeps.
    splash: { hold: async () => undefined, hide: async () => undefined },
    keepAwake: { acquire: async () => undefined, release: async () => undefined },
    remoteControl: pageRemoteControl,
    updater: pageUpdater(channel, facts),
    build: facts.build,
    hardware: {
      ...hardware,
      androidId: () => androidId,
      installedAt: async () => new Date(installedAt),
      uptime: async () => Date.now() - Date.parse(startedAt),
    },
    display: pageDisplay,
    nativeServices,
    videoPlayers: browserVideoPlayers,
    images: { clearMemoryCache: async () => undefined },
  };
}

function readFacts(): DeviceFacts {
  if (!globalThis.simulatedDevice) throw new Error('This page has no television: start it with "npm start"');
  return globalThis.simulatedDevice;
}
