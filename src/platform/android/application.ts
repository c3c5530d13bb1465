import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';
import * as SplashScreen from 'expo-splash-screen';

import type { GlobalErrors, KeepAwake, Splash } from '../application';
import { answerOf } from './answerOf';

/** The engine's own, which the toolkit types as an empty object. */
interface RejectionTracker {
  enablePromiseRejectionTracker?(options: {
    allRejections: boolean;
    onUnhandled: (id: number, reason: unknown) => void;
  }): void;
}

export const androidGlobalErrors: GlobalErrors = {
  handleUncaught(handler) {
    const previous = ErrorUtils.getGlobalHandler();
    ErrorUtils.setGlobalHandler((error: unknown, isFatal = false) =>
      handler(error, isFatal, (isStillFatal) => void previous(error, isStillFatal)),
    );
  },
  onUnhandledRejection(listener) {
    let isListening = true;
    const engine: RejectionTracker | null = HermesInternal;
    engine?.enablePromiseRejectionTracker?.({
      allRejections: true,
      onUnhandled: (_id, reason) => {
        if (isListening) listener(reason);
      },
    });
    return () => {
      isListening = false;
    };
  },
};

export const androidSplash: Splash = {
  async hold() {
    await answerOf('holdSplash', SplashScreen.preventAutoHideAsync());
  },
  async hide() {
    await answerOf('hideSplash', SplashScreen.hideAsync());
  },
};

export const androidKeepAwake: KeepAwake = {
  acquire: (tag) => answerOf('keepAwake', activateKeepAwakeAsync(tag)),
  release: (tag) => answerOf('allowSleep', deactivateKeepAwake(tag)),
};
