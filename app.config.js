import { readFileSync } from 'node:fs';
import path from 'node:path';

import configPlugins from 'expo/config-plugins.js';

const { AndroidConfig, withAndroidManifest, withGradleProperties } = configPlugins;
const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'));

/**
 * A television takes only logic with the number of its package. Raise it with every change of what is native (a module,
 * its settings), and only then: until the new package is there, the televisions in the shops stay as they are.
 */
const NATIVE_GENERATION = '4';

/** 1.2.3 gives 10203: a television refuses a package whose number is not higher. */
const versionCode = version.split('.').reduce((code, part) => code * 100 + Number(part), 0);

const BLACK = '#000000';

/**
 * The build's settings come from the environment:
 * APP_VARIANT          "development" makes a build that talks to the development host
 * UPDATES_URL          where the television looks for new versions of its logic; without it, it keeps the one it was
 *                      built with
 * UPDATES_CERTIFICATE  a file; its key must have signed such a version
 * UNSIGNED_UPDATES     "yes" makes a build without the certificate, which runs whatever the update server sends
 * CHANNEL              whose versions it takes: production, staging, canary or development
 * HOME_SCREEN          "yes" makes the player the television's home screen, which the system starts at power-on and after
 *                      a crash. A package with a start service of its own needs none: of two home screens, some
 *                      televisions ask for one at each power-on
 */
const {
  APP_VARIANT,
  CHANNEL = 'production',
  HOME_SCREEN,
  UNSIGNED_UPDATES,
  UPDATES_CERTIFICATE,
  UPDATES_URL,
} = process.env;

if (UPDATES_URL && !UPDATES_CERTIFICATE && UNSIGNED_UPDATES !== 'yes') {
  throw new Error(
    'UPDATES_URL needs UPDATES_CERTIFICATE: without it, whoever gets hold of the update server runs code on every screen.',
  );
}

const signedUpdates = UPDATES_CERTIFICATE && {
  // The tools look for it from here, also when its path is absolute.
  codeSigningCertificate: path.relative(import.meta.dirname, path.resolve(UPDATES_CERTIFICATE)),
  codeSigningMetadata: { keyid: 'main', alg: 'rsa-v1_5-sha256' },
};

/** The key-value store holds playlists, backups and reports: more than the 6 MB that it grants itself. */
const withRoomyStorage = (config) =>
  withGradleProperties(config, (gradle) => {
    gradle.modResults.push({ type: 'property', key: 'AsyncStorage_db_size_in_MB', value: '64' });
    return gradle;
  });

/** The system tears down the picture and draws it anew for each change that isn't named here. */
const withCalmPicture = (config) =>
  withAndroidManifest(config, (android) => {
    const activity = AndroidConfig.Manifest.getMainActivityOrThrow(android.modResults);
    // A Bluetooth remote that wakes, a touch frame that is plugged in, a panel that is switched off and on.
    activity.$['android:configChanges'] += '|navigation|touchscreen|colorMode';
    return android;
  });

export default {
  name: 'Quenvaris TV',
  slug: 'quenvaris-tv',
  version,
  platforms: ['android', 'web'],
  orientation: 'default',
  icon: './assets/icon.png',
  // A shop sees the start every morning: it goes from black to the playlist.
  backgroundColor: BLACK,
  android: {
    package: 'com.quenvaris.app',
    versionCode,
    // Tokens lie in private files: they must not travel into a cloud backup.
    allowBackup: false,
    // Some televisions with Android 12 ignore a request for the fine location alone, and name no networks.
    permissions: ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION'],
    ...(HOME_SCREEN === 'yes' && {
      intentFilters: [{ action: 'MAIN', category: ['HOME', 'DEFAULT'] }],
    }),
  },
  web: { bundler: 'metro', output: 'single', favicon: './assets/favicon.png', lang: 'pt-BR' },
  plugins: [
    ['@react-native-tvos/config-tv', { isTV: true, androidTVBanner: './assets/tv-banner.png' }],
    ['expo-splash-screen', { image: './assets/splash-icon.png', imageWidth: 200, backgroundColor: BLACK }],
    withRoomyStorage,
    withCalmPicture,
  ],
  runtimeVersion: NATIVE_GENERATION,
  updates: UPDATES_URL
    ? {
        url: UPDATES_URL,
        requestHeaders: {
          'expo-channel-name': CHANNEL,
          // The updater has a cache of its own: after a step back of the clock, it would answer for the server.
          'cache-control': 'no-store',
        },
        ...signedUpdates,
      }
    : { enabled: false },
  extra: { APP_VARIANT },
};
