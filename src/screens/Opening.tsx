import { type ComponentType, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { RotatedScreen } from '../components/RotatedScreen';
import { PLAYER_COLORS } from '../constants/colorPalettes';
import { guarded } from '../lib/guarded';
import { inTime } from '../lib/inTime';
import { device } from '../platform';
import { ImageView } from '../platform/views';
import { getLogger } from '../services/logging/getLogger';
import { openingPicture } from '../services/player/OpeningPicture';
import { useOrientationStore } from '../stores/orientationStore';

const log = getLogger('app-loading');

/** Neither a disk that doesn't answer nor a picture that can't be seen may keep the player waiting for longer. */
const LONGEST_WAIT_MS = 1_000;

void guarded(log.warn, 'Erro ao segurar splash screen', () => device.splash.hold());
// The ordinary timers stand still behind the home screen, which comes up first on some televisions.
const reading = inTime(readPicture(), LONGEST_WAIT_MS, null, undefined, (ms, ring) =>
  device.timers.after(ms, ring),
);

/**
 * The root of the application, which begins with the picture that was on the screen last. The player is ten times as
 * much to load: it comes behind that picture, and takes over as soon as it shows something itself.
 */
export function Opening() {
  /** Undefined until the storage has answered. */
  const [picture, setPicture] = useState<string | null>();
  const [Player, setPlayer] = useState<ComponentType | null>(null);
  const loadPlayer = () => void importPlayer().then((loaded) => setPlayer(() => loaded), failLoudly);

  useEffect(() => {
    void reading.then(setPicture);
    void openingPicture.ended.then(() => setPicture(null));
  }, []);
  useEffect(() => {
    if (picture === undefined) return undefined;
    return device.timers.after(picture === null ? 0 : LONGEST_WAIT_MS, loadPlayer);
  }, [picture]);

  // Logic that can't be loaded has to fail before anything is on the screen: then the system takes back what ran before.
  if (!Player && !picture) return null;
  return (
    <View style={styles.screen}>
      {Player && <Player />}
      {picture ? (
        <View style={[StyleSheet.absoluteFill, styles.screen]}>
          <RotatedScreen>
            <ImageView
              source={picture}
              fit="contain"
              onLoad={() => {
                void guarded(log.warn, 'Erro ao ocultar splash screen', () => device.splash.hide());
                // Once it is drawn.
                requestAnimationFrame(() => setTimeout(loadPlayer));
              }}
              onError={() => setPicture(null)}
              style={styles.picture}
            />
          </RotatedScreen>
        </View>
      ) : null}
    </View>
  );
}

/** With it comes how the screen hangs. */
async function readPicture(): Promise<string | null> {
  const [file] = await Promise.all([
    openingPicture.read(),
    useOrientationStore.getState().initializeOrientation(),
  ]);
  return file;
}

/** Outside of the promise, whose failure nobody would hear of. */
function failLoudly(error: unknown): void {
  device.timers.after(0, () => {
    throw error;
  });
}

async function importPlayer(): Promise<ComponentType> {
  return (await import('./SafeTVApp')).SafeTVApp;
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: PLAYER_COLORS.BACKDROP },
  picture: { width: '100%', height: '100%' },
});
