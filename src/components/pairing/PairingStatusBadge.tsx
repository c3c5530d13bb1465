import { memo } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { usePulse } from '../../hooks/usePulse';
import { FittedText } from '../FittedText';

interface PairingStatusBadgeProps {
  connected: boolean;
  authenticated: boolean;
  isReconnecting?: boolean;
  /** In seconds. */
  nextReconnectIn?: number | undefined;
  reconnectAttempts?: number;
  maxReconnectAttempts?: number | undefined;
}

export const PairingStatusBadge = memo(function PairingStatusBadge({
  connected,
  authenticated,
  isReconnecting = false,
  nextReconnectIn = 0,
  reconnectAttempts = 0,
  maxReconnectAttempts = 50,
}: PairingStatusBadgeProps) {
  const styles = useFittedStyles(createStyles);
  const dotOpacity = usePulse({ min: 0.4, max: 1, duration: 700, enabled: !connected });
  const connection = connected ? 'Conectado' : 'Desconectado';

  const showsCountdown = isReconnecting && nextReconnectIn > 0;
  const showsAttempts = !connected && !showsCountdown && reconnectAttempts > 0;

  return (
    <View style={styles.badge}>
      <View
        accessible
        role="status"
        aria-label={`${connection}, ${authenticated ? 'autenticado' : 'não autenticado'}`}
        style={styles.row}
      >
        <Animated.View
          style={[
            styles.dot,
            { backgroundColor: connected ? COLORS.SUCCESS : COLORS.ERROR, opacity: dotOpacity },
          ]}
        />
        <FittedText style={styles.text}>{connection}</FittedText>
        <FittedText style={styles.text}>{'  ·  '}</FittedText>
        <FittedText style={styles.text}>{authenticated ? '🔐 Autenticado' : '🔓 Não autenticado'}</FittedText>
      </View>
      {showsCountdown && (
        <FittedText style={styles.text}>{`🔄 Reconectando em ${nextReconnectIn}s`}</FittedText>
      )}
      {showsAttempts && (
        <FittedText
          style={styles.text}
        >{`🔄 Tentativa ${Math.min(reconnectAttempts, maxReconnectAttempts)}/${maxReconnectAttempts}`}</FittedText>
      )}
    </View>
  );
});

function createStyles(fit: Fit) {
  return StyleSheet.create({
    // Two lines, also while there is only one: the row stays where it is.
    badge: { alignItems: 'center', height: fit(88) },
    row: { flexDirection: 'row', alignItems: 'center' },
    dot: { width: fit(18), height: fit(18), borderRadius: fit(9), marginRight: fit(16) },
    text: {
      color: COLORS.SECONDARY_TEXT,
      fontSize: fit(34),
      lineHeight: fit(44),
      fontVariant: ['tabular-nums'],
    },
  });
}
