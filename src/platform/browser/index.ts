import type { Device } from '../index';
import { openWebSocket } from '../openWebSocket';
import { browserVideoPlayers } from './BrowserVideoPlayer';
import { DeviceChannel } from './DeviceChannel';
import { pageHttp } from './http';
import {
  openPageSocket,
  ownSocketAddress,
  pageDigests,
  pageDisplay,
  pageGlobalErrors,
  pageKeepAwake,
  pageNetwork,
  pageRandom,
  pageUpdater,
} from './page';
import { PageFocus } from './PageFocus';
import { PageForeground } from './PageForeground';
import { pageRemoteControl } from './pageRemoteControl';
import type { DeviceFacts } from './protocol';
import { remoteFiles } from './remoteFiles';
import { remoteKeyValueStore, remoteSecureStore } from './remoteStores';
import { browserServices } from './services';
import { obeySimulator, setDate } from './troubles';
import { pageVideoFrames } from './videoFrames';
import { openPageWifi, pagePermissions } from './wifi';

export const browserDevice = createBrowserDevice(readFacts());

/** The television that a page plays, together with the simulator's device process. */
function createBrowserDevice(facts: DeviceFacts): Device {
  const channel = new DeviceChannel(() => openWebSocket(ownSocketAddress('/device')));
  setDate(channel, facts);
  obeySimulator(channel);
  const foreground = new PageForeground(channel, facts.scene);
  const videoPlayers = browserVideoPlayers(foreground);
  const { androidId, installedAt, startedAt, ...hardware } = facts.hardware;
  const nativeServices = browserServices(channel, facts);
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
    network: pageNetwork(channel, facts),
    openWifi: () => openPageWifi(channel, facts),
    applicationState: foreground,
    timers: foreground.timers,
    intents: { ...foreground.intents, androidApiLevel: facts.androidApiLevel },
    permissions: pagePermissions(channel),
    globalErrors: pageGlobalErrors,
    // The page has no picture of its own before the player's.
    splash: { hold: async () => undefined, hide: async () => undefined },
    keepAwake: pageKeepAwake(channel),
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
    videoPlayers,
    audioPlayers: { create: (source) => videoPlayers.create({ source }) },
    videoFrames: pageVideoFrames(channel, facts),
    images: { clearMemoryCache: async () => undefined },
  };
}

function readFacts(): DeviceFacts {
  if (!globalThis.simulatedDevice) throw new Error('This page has no television: start it with "npm start"');
  return globalThis.simulatedDevice;
}
