import { Image } from 'expo-image';

import type { Device } from '../index';
import { openWebSocket } from '../openWebSocket';
import { androidVideoPlayers } from './AndroidVideoPlayer';
import { answerOf } from './answerOf';
import { androidGlobalErrors, androidKeepAwake, androidSplash } from './application';
import { androidIntents, androidTimers } from './foreground';
import { androidFiles } from './files';
import { androidHttp } from './http';
import { androidPermissions } from './permissions';
import { androidRemoteControl } from './remoteControl';
import { androidKeyValueStore, androidSecureStore } from './stores';
import {
  androidApplicationState,
  androidBuild,
  androidDigests,
  androidDisplay,
  androidHardware,
  androidNetwork,
  androidRandom,
  androidServices,
} from './system';
import { androidUpdater } from './updater';
import { androidVideoFrames } from './videoFrames';
import { openAndroidWifi } from './wifi';

export const androidDevice: Device = {
  storage: androidKeyValueStore,
  secureStorage: androidSecureStore,
  files: androidFiles,
  digests: androidDigests,
  random: androidRandom,
  http: androidHttp,
  openSocket: openWebSocket,
  network: androidNetwork,
  openWifi: openAndroidWifi,
  applicationState: androidApplicationState,
  timers: androidTimers,
  intents: androidIntents,
  permissions: androidPermissions,
  globalErrors: androidGlobalErrors,
  splash: androidSplash,
  keepAwake: androidKeepAwake,
  remoteControl: androidRemoteControl,
  updater: androidUpdater,
  build: androidBuild,
  hardware: androidHardware,
  display: androidDisplay,
  nativeServices: androidServices,
  videoPlayers: androidVideoPlayers,
  audioPlayers: { create: (source) => androidVideoPlayers.create({ source }) },
  videoFrames: androidVideoFrames,
  images: {
    clearMemoryCache: async () => {
      await answerOf('clearMemoryCache', Image.clearMemoryCache());
    },
  },
};
