/*
 * Draws a badge in the bottom right corner while a playlist from a stick is active, with the
 * position in the playlist and the name of the current file. All of it comes from the USB store,
 * so it follows the playback without props; the one prop merely overrides whether it is seen.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { CROPPED_EDGE } from '../../constants/picture';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import {
  selectCurrentPlaylistIndex,
  selectIsPlaylistActive,
  selectPlaylist,
  useUSBPlaylistStore,
} from '../../stores/usbPlaylistStore';
import { FittedText } from '../FittedText';

interface USBIndicatorProps {
  /** By default, while a stick plays. */
  visible?: boolean;
}

/** Tells why the screen shows something else than the dashboard says. */
export const USBIndicator = memo(function USBIndicator({ visible }: USBIndicatorProps) {
  const styles = useFittedStyles(createStyles);
  const isActive = useUSBPlaylistStore(selectIsPlaylistActive);
  const index = useUSBPlaylistStore(selectCurrentPlaylistIndex);
  const playlist = useUSBPlaylistStore(selectPlaylist);
  // An explicit false hides the badge even during playback, and true shows it without any; only
  // undefined leaves the choice to the store. The return stands below the hooks, as React needs
  // the same hooks at each render.
  if (!(visible ?? isActive)) return null;
  // Undefined with an empty playlist or an index beyond its end; then the name is left out. The
  // index counts from 0, so index 2 of 10 files reads 3/10.
  const file = playlist[index];
  return (
    <View style={styles.corner}>
      <View style={styles.badge}>
        <FittedText style={styles.icon}>💾</FittedText>
        <FittedText style={styles.label}>LOCAL</FittedText>
        {playlist.length > 0 ? (
          <FittedText style={styles.counter}>{`${index + 1}/${playlist.length}`}</FittedText>
        ) : null}
      </View>
      {file ? (
        <FittedText numberOfLines={1} style={styles.name}>
          {file.filename}
        </FittedText>
      ) : null}
    </View>
  );
});

function createStyles(fit: Fit) {
  return StyleSheet.create({
    corner: {
      position: 'absolute',
      right: CROPPED_EDGE,
      bottom: CROPPED_EDGE,
      zIndex: 2,
      alignItems: 'flex-end',
      gap: fit(8),
      pointerEvents: 'none',
    },
    badge: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: fit(12),
      paddingVertical: fit(8),
      paddingHorizontal: fit(20),
      borderRadius: fit(16),
      backgroundColor: ADMIN_COLORS.SCRIM_SOFT,
    },
    icon: { fontSize: fit(28), lineHeight: fit(36) },
    label: { color: ADMIN_COLORS.TEXT, fontSize: fit(26), lineHeight: fit(36), fontWeight: 'bold' },
    counter: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(26), lineHeight: fit(36) },
    name: { maxWidth: fit(400), color: ADMIN_COLORS.GRAY_200, fontSize: fit(22), lineHeight: fit(30) },
  });
}
