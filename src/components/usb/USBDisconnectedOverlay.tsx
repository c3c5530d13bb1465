/*
 * Shows a notice with a countdown after a stick was removed. The outer component only decides,
 * from the store, whether the notice may appear, and joins the store's clearError with the
 * caller's onDismiss into one action. Notice keeps the remaining seconds and runs that action when
 * they reach zero, on the back key or on OK. As the count lives in Notice, it starts afresh
 * whenever the notice is mounted again.
 */
import { memo, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { useEventCallback } from '../../hooks/useEventCallback';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import {
  selectClearError,
  selectError,
  selectIsModalVisible,
  selectIsUSBConnected,
  useUSBPlaylistStore,
} from '../../stores/usbPlaylistStore';
import { USB_REMOVED } from '../../stores/usb/state';
import { FittedText } from '../FittedText';
import { AdminButton } from '../network/AdminButton';
import { AdminWindow } from '../network/AdminWindow';

interface USBDisconnectedOverlayProps {
  onDismiss?: () => void;
  /** In milliseconds. */
  autoDismissTimeout?: number;
}

/** Tells whoever has pulled the stick that this was the end of its pictures. */
export const USBDisconnectedOverlay = memo(function USBDisconnectedOverlay({
  onDismiss,
  autoDismissTimeout = 5000,
}: USBDisconnectedOverlayProps) {
  const error = useUSBPlaylistStore(selectError);
  const isConnected = useUSBPlaylistStore(selectIsUSBConnected);
  // The dialog says it itself, and the keys are its own.
  const isModalVisible = useUSBPlaylistStore(selectIsModalVisible);
  const clearError = useUSBPlaylistStore(selectClearError);
  // A connected stick hides the notice even while the removal error still stands in the store.
  if (error !== USB_REMOVED || isConnected || isModalVisible) return null;
  const dismiss = () => {
    clearError();
    onDismiss?.();
  };
  // Rounded up to whole seconds: 5000 gives 5, and 4200 also gives 5. With 0 the notice dismisses
  // itself in its first effect.
  return <Notice seconds={Math.ceil(autoDismissTimeout / 1000)} onDismiss={dismiss} />;
});

function Notice({ seconds, onDismiss }: { seconds: number; onDismiss: () => void }) {
  const styles = useFittedStyles(createStyles);
  // The prop only sets the start; a changed timeout doesn't touch a countdown that is already
  // running.
  const [left, setLeft] = useState(seconds);
  // The parent builds a new function at each render. Used directly as a dependency of the effect
  // below, it would start the current second over each time.
  const dismiss = useEventCallback(onDismiss);
  useEffect(() => {
    if (left <= 0) {
      dismiss();
      return undefined;
    }
    // One timer per second: each new value of left runs the effect again, so 5 passes through 4,
    // 3, 2 and 1 before 0 dismisses. The cleanup stops the pending timer when OK or the back key
    // closes the notice early.
    const timer = setTimeout(() => setLeft(left - 1), 1000);
    return () => clearTimeout(timer);
  }, [left, dismiss]);
  useRemoteKeys({
    keys: ['back'],
    onPress() {
      dismiss();
      return true;
    },
  });
  return (
    <AdminWindow label="USB Desconectado" entrance="fade" style={styles.backdrop}>
      <View style={styles.card}>
        <FittedText style={styles.sign}>⚠️</FittedText>
        <FittedText role="heading" style={styles.title}>
          USB Desconectado
        </FittedText>
        <FittedText style={styles.text}>O pendrive foi removido. A reprodução foi interrompida.</FittedText>
        <FittedText style={styles.countdown}>{`Fechando em ${left}s...`}</FittedText>
        <AdminButton text="OK" hasTVPreferredFocus onPress={dismiss} style={styles.button} />
      </View>
    </AdminWindow>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    backdrop: { alignItems: 'center', justifyContent: 'center', backgroundColor: 'rgba(0, 0, 0, 0.9)' },
    card: {
      maxWidth: fit(1100),
      alignItems: 'center',
      gap: fit(28),
      padding: fit(72),
      borderRadius: fit(32),
      backgroundColor: ADMIN_COLORS.BG_NAVY_1,
    },
    sign: { fontSize: fit(110), lineHeight: fit(140) },
    title: { color: ADMIN_COLORS.TEXT, fontSize: fit(60), lineHeight: fit(76), fontWeight: 'bold' },
    text: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(40), lineHeight: fit(54), textAlign: 'center' },
    countdown: { color: ADMIN_COLORS.GRAY_200, fontSize: fit(32), lineHeight: fit(44) },
    button: { minWidth: fit(320) },
  });
}
