import { readFileSync } from 'node:fs';
import path from 'node:path';

import { withGradleProperties } from 'expo/config-plugins.js';

const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'));

/**
 * A television takes only logic with the number of its package. Raise it with every change of what is native (a module,
 * its settings), and only then: until the new package is there, the televisions in the shops stay as they are.
 */
const NATIVE_GENERATION = '2';

/** 1.2.3 gives 10203: a television refuses a package whose number is not higher. */
const versionCode = version.split('.').reduce((code, part) => code * 100 + Number(part), 0);

const BLACK = '#000000';

/**
 * The build's settings come from the environment:
 * APP_VARIANT          "development" makes a build that talks to the development host
 * UPDATES_URL          where the television looks for new versions of its logic; without it, it keeps the one it was
 *                      built with
 * UPDATES_CERTIFICATE  a file; its key must have signed such a version, and without it anything runs that the server sends
 * CHANNEL              whose versions it takes: production, staging, canary or development
 */
const { APP_VARIANT, CHANNEL = 'production', UPDATES_URL, UPDATES_CERTIFICATE } = process.env;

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
  },
  web: { bundler: 'metro', output: 'single', favicon: './assets/favicon.png', lang: 'pt-BR' },
  plugins: [
    ['@react-native-tvos/config-tv', { isTV: true, androidTVBanner: './assets/tv-banner.png' }],
    // Brings the permission without which Android names no networks.
    'react-native-wifi-reborn',
    ['expo-splash-screen', { image: './assets/splash-icon.png', imageWidth: 200, backgroundColor: BLACK }],
    withRoomyStorage,
  ],
  runtimeVersion: NATIVE_GENERATION,
  updates: UPDATES_URL
    ? { url: UPDATES_URL, requestHeaders: { 'expo-channel-name': CHANNEL }, ...signedUpdates }
    : { enabled: false },
  extra: { APP_VARIANT },
};
