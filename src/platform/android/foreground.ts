import { openApplication, startActivityAsync } from 'expo-intent-launcher';
import { Linking, Platform } from 'react-native';
import BackgroundTimer from 'react-native-background-timer';

import type { Intents, SteadyTimers } from '../application';
import { answerOf } from './answerOf';

export const androidTimers: SteadyTimers = {
  after(ms, ring) {
    const timer = BackgroundTimer.setTimeout(ring, ms);
    return () => BackgroundTimer.clearTimeout(timer);
  },
  every(ms, ring) {
    const timer = BackgroundTimer.setInterval(ring, ms);
    return () => BackgroundTimer.clearInterval(timer);
  },
};

export const androidIntents: Intents = {
  androidApiLevel: Platform.OS === 'android' ? Platform.Version : null,
  openApplication,
  async startActivity(action, options) {
    await startActivityAsync(action, options);
  },
  sendIntent: (action) => answerOf('sendIntent', Linking.sendIntent(action)),
  openOwnSettings: () => answerOf('openOwnSettings', Linking.openSettings()),
};
