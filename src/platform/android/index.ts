import { Image } from 'expo-image';

import type { Device } from '../index';
import { openWebSocket } from '../openWebSocket';
import { androidVideoPlayers } from './AndroidVideoPlayer';
import { answerOf } from './answerOf';
import { androidGlobalErrors, androidKeepAwake, androidSplash } from './application';
import { androidFiles } from './files';
import { androidHttp } from './http';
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

export const androidDevice: Device = {
  storage: androidKeyValueStore,
  secureStorage: androidSecureStore,
  files: androidFiles,
  digests: androidDigests,
  random: androidRandom,
  http: androidHttp,
  openSocket: openWebSocket,
  network: androidNetwork,
  applicationState: androidApplicationState,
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
  images: {
    clearMemoryCache: async () => {
      await answerOf('clearMemoryCache', Image.clearMemoryCache());
    },
  },
};
