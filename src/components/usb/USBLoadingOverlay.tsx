/*
 * Turns the progress of a scan into a dimmed layer with a spinner, the current phase, a bar and
 * the name of the file being read. It keeps no state: each part follows from the progress handed
 * in, and parts without data are left out.
 */
import { memo } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import type { USBScanProgress } from '../../services/usb/usbServices';
import { FittedText } from '../FittedText';

interface USBLoadingOverlayProps {
  progress: USBScanProgress | null;
  isVisible: boolean;
}

/** Covers its parent while a stick is read. */
export const USBLoadingOverlay = memo(function USBLoadingOverlay({
  progress,
  isVisible,
}: USBLoadingOverlayProps) {
  const styles = useFittedStyles(createStyles);
  // Both are needed: a visible overlay without progress has nothing to report and stays away.
  if (!isVisible || !progress) return null;
  const { phase, current, total, currentFile } = progress;
  // 30 of 120 gives 25, and 1 of 3 gives 33. With a total of 0 the division yields no usable
  // number, which is why the bar and the figures below are drawn only for a total above 0; the
  // spinner and the phase remain.
  const percent = Math.round((current / total) * 100);
  return (
    <View role="status" aria-live="polite" style={[StyleSheet.absoluteFill, styles.layer]}>
      <View style={styles.box}>
        <ActivityIndicator size="large" color={ADMIN_COLORS.ACCENT_LIGHT} />
        <FittedText style={styles.phase}>
          {phase === 'thumbnails' ? 'Gerando miniaturas...' : 'Escaneando arquivos...'}
        </FittedText>
        {total > 0 ? (
          <>
            <View style={styles.track}>
              <View style={[styles.bar, { width: `${percent}%` }]} />
            </View>
            <FittedText style={styles.text}>{`${current} / ${total} (${percent}%)`}</FittedText>
          </>
        ) : null}
        {currentFile ? (
          <FittedText numberOfLines={1} style={styles.text}>
            {currentFile}
          </FittedText>
        ) : null}
      </View>
    </View>
  );
});

/**
 * The track clips its content, so the square bar takes on the rounded ends. The layer's zIndex
 * puts it above siblings with a lower one.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    layer: {
      zIndex: 100,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: ADMIN_COLORS.SCRIM,
    },
    box: {
      width: fit(800),
      alignItems: 'center',
      gap: fit(24),
      padding: fit(48),
      borderRadius: fit(28),
      backgroundColor: ADMIN_COLORS.BG_NAVY_1,
    },
    phase: { color: ADMIN_COLORS.TEXT, fontSize: fit(40), lineHeight: fit(52), fontWeight: 'bold' },
    track: {
      width: '100%',
      height: fit(16),
      borderRadius: fit(8),
      overflow: 'hidden',
      backgroundColor: ADMIN_COLORS.GRAY_800,
    },
    bar: { height: '100%', backgroundColor: ADMIN_COLORS.SUCCESS },
    text: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(30), lineHeight: fit(40) },
  });
}
