/*
 * Chooses one message from the connection flags, or renders nothing when both the internet and the
 * WebSocket are there. A missing internet connection outranks a missing server, so attempts to
 * reconnect are shown only while the internet counts as present. The message is both the visible
 * text and the label of the alert, and the colour follows the same choice.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { COLORS } from '../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../hooks/useFittedStyles';
import { FittedText } from './FittedText';

interface ConnectionStatusBarProps {
  isWebSocketConnected: boolean;
  isInternetConnected: boolean;
  /** Null while nobody has measured it. */
  isInternetReachable: boolean | null;
  /**
   * Stands in capitals beside the message; null, undefined, an empty string and 'none' leave it
   * out.
   */
  networkType?: string | null;
  isReconnecting?: boolean;
  reconnectAttempts?: number;
  maxReconnectAttempts?: number;
}

/** For a technician: what the screen lacks for a connection. Nothing when it lacks nothing. */
export const ConnectionStatusBar = memo(function ConnectionStatusBar({
  isWebSocketConnected,
  isInternetConnected,
  isInternetReachable,
  networkType,
  isReconnecting = false,
  reconnectAttempts = 0,
  maxReconnectAttempts = 0,
}: ConnectionStatusBarProps) {
  // Has to come before the early return below, since hooks must run in the same order at each
  // render.
  const styles = useFittedStyles(createStyles);
  // Null counts as reachable: only a measured false overrules the connection, so the bar reports
  // no loss before anyone has measured.
  const hasInternet = isInternetConnected && isInternetReachable !== false;
  if (hasInternet && isWebSocketConnected) return null;
  // The count is capped at its maximum: a seventh attempt out of five reads (5/5).
  const connecting = isReconnecting
    ? `📡 Reconectando ao servidor... (${Math.min(reconnectAttempts, maxReconnectAttempts)}/${maxReconnectAttempts})`
    : '📡 Conectando ao servidor...';
  const message = hasInternet ? connecting : '🚫 Sem conexão com a internet';
  const backgroundColor = hasInternet ? COLORS.WARNING : COLORS.ERROR;
  return (
    <View role="alert" aria-label={message} style={[styles.bar, { backgroundColor }]}>
      <FittedText style={styles.message}>{message}</FittedText>
      {networkType && networkType !== 'none' ? (
        <FittedText style={styles.type}>{networkType.toUpperCase()}</FittedText>
      ) : null}
    </View>
  );
});

function createStyles(fit: Fit) {
  return StyleSheet.create({
    bar: {
      alignSelf: 'center',
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(24),
      paddingVertical: fit(12),
      paddingHorizontal: fit(32),
      borderRadius: fit(20),
    },
    message: { color: COLORS.TEXT, fontSize: fit(36), lineHeight: fit(46), fontWeight: 'bold' },
    type: { color: COLORS.TEXT, fontSize: fit(26), lineHeight: fit(34), opacity: 0.8 },
  });
}
