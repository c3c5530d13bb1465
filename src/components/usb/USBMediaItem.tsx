/*
 * Draws one file as a tile: its thumbnail or a symbol, a badge for the kind, the name and the
 * size. It handles no input and keeps no state; focus, selection and number are handed in, and the
 * grid around it deals with keys and presses. To a screen reader the tile is a checkbox whose
 * label carries the name, kind, size and selection.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { ImageView } from '../../platform/views';
import { type USBMediaFile, versionOf } from '../../services/usb/usbServices';
import { FittedText } from '../FittedText';

/** On a television, whose screen has half as many of these units as it has lines. */
export const USB_MEDIA_ITEM_WIDTH = 160;
/**
 * The grid derives its row height from this, and with it the scroll positions. The picture, the
 * name and the size have to fit into it, as the tile clips what sticks out.
 */
export const USB_MEDIA_ITEM_HEIGHT = 180;

interface USBMediaItemProps {
  media: USBMediaFile;
  isSelected: boolean;
  /**
   * Not the system's focus: the grid sets it for the last focused tile, which keeps its frame
   * while the focus is on a button elsewhere.
   */
  isFocused: boolean;
  /** Its place in the playlist. */
  selectionNumber?: number | undefined;
  /**
   * Only dims the tile and tells the screen reader. The press itself is turned down in the grid.
   */
  disabled?: boolean;
}

/** One file of a stick. */
export const USBMediaItem = memo(function USBMediaItem({
  media,
  isSelected,
  isFocused,
  selectionNumber,
  disabled = false,
}: USBMediaItemProps) {
  const styles = useFittedStyles(createStyles);
  const { filename, type, size, thumbnail } = media;
  const isImage = type === 'image';
  const sizeText = formatSize(size);
  const kind = isImage ? 'imagem' : 'video';
  // In the style list the later entry wins: a tile both focused and selected has the background of
  // the selection but keeps the scale of the focus. The frame comes last among the children so
  // that it lies over the picture. A selected file without a number gets a tick.
  return (
    <View
      role="checkbox"
      aria-checked={isSelected}
      aria-disabled={disabled}
      aria-label={`${filename}, ${kind}, ${sizeText}${isSelected ? ', selecionado' : ''}`}
      style={[
        styles.tile,
        isFocused && styles.focused,
        isSelected && styles.selected,
        disabled && styles.disabled,
      ]}
    >
      <View style={styles.picture}>
        {thumbnail ? (
          <ImageView
            source={thumbnail}
            version={versionOf(media)}
            fit="cover"
            recyclingKey={thumbnail}
            style={StyleSheet.absoluteFill}
          />
        ) : (
          <FittedText style={styles.placeholder}>{isImage ? '🖼️' : '🎬'}</FittedText>
        )}
        <FittedText style={[styles.badge, isImage ? styles.image : styles.video]}>
          {isImage ? 'IMG' : 'VID'}
        </FittedText>
        {isSelected ? <FittedText style={styles.number}>{selectionNumber ?? '✓'}</FittedText> : null}
      </View>
      <FittedText numberOfLines={1} ellipsizeMode="middle" style={styles.name}>
        {filename}
      </FittedText>
      <FittedText style={styles.size}>{sizeText}</FittedText>
      {isFocused ? <View style={[StyleSheet.absoluteFill, styles.frame]} /> : null}
    </View>
  );
});

/**
 * Steps of 1024 with one decimal above the first: 500 gives 500 B, 1536 gives 1.5 KB and 5242880
 * gives 5.0 MB. There is no larger unit, so two gigabytes read 2048.0 MB.
 */
function formatSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

function createStyles(fit: Fit) {
  // Shared by the tile and its frame, so that the border follows the clipped corners.
  const radius = fit(20);
  return StyleSheet.create({
    tile: {
      width: '100%',
      maxWidth: fit(2 * USB_MEDIA_ITEM_WIDTH),
      height: fit(2 * USB_MEDIA_ITEM_HEIGHT),
      borderRadius: radius,
      overflow: 'hidden',
      backgroundColor: ADMIN_COLORS.BG_NAVY_2,
    },
    focused: { backgroundColor: ADMIN_COLORS.SURFACE_NAVY, transform: [{ scale: 1.05 }] },
    selected: { backgroundColor: ADMIN_COLORS.SURFACE_SUCCESS },
    disabled: { opacity: 0.5 },
    frame: { borderWidth: fit(6), borderRadius: radius, borderColor: ADMIN_COLORS.ACCENT },
    picture: {
      height: fit(240),
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: ADMIN_COLORS.GRAY_800,
    },
    placeholder: { fontSize: fit(80), lineHeight: fit(100) },
    badge: {
      position: 'absolute',
      left: fit(10),
      bottom: fit(10),
      paddingHorizontal: fit(10),
      borderRadius: fit(8),
      color: ADMIN_COLORS.TEXT,
      fontSize: fit(20),
      lineHeight: fit(30),
      fontWeight: 'bold',
    },
    image: { backgroundColor: ADMIN_COLORS.SUCCESS },
    video: { backgroundColor: ADMIN_COLORS.ACCENT },
    number: {
      position: 'absolute',
      top: fit(10),
      right: fit(10),
      width: fit(56),
      height: fit(56),
      borderWidth: fit(4),
      borderRadius: fit(28),
      borderColor: ADMIN_COLORS.TEXT,
      color: ADMIN_COLORS.TEXT,
      backgroundColor: ADMIN_COLORS.SUCCESS,
      fontSize: fit(28),
      lineHeight: fit(48),
      fontWeight: 'bold',
      textAlign: 'center',
    },
    name: {
      marginTop: fit(12),
      paddingHorizontal: fit(12),
      color: ADMIN_COLORS.TEXT,
      fontSize: fit(26),
      lineHeight: fit(36),
    },
    size: {
      paddingHorizontal: fit(12),
      color: ADMIN_COLORS.GRAY_200,
      fontSize: fit(22),
      lineHeight: fit(32),
    },
  });
}
