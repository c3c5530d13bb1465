import { ActivityIndicator, StyleSheet } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { FittedText } from '../FittedText';
import { PairingCard } from './PairingCard';

/** In seconds. */
const TIMEOUT_WARNING_THRESHOLD_S = 5;

interface LoadingCodeIndicatorProps {
  message?: string;
  /** Seconds until the request is given up. */
  timeRemaining?: number | undefined;
  size?: number;
  color?: string;
}

export function LoadingCodeIndicator({
  message = 'Gerando código de pareamento...',
  timeRemaining,
  size,
  color = COLORS.PRIMARY,
}: LoadingCodeIndicatorProps) {
  const { styles, spinnerSize } = useFittedStyles(createStyles);
  return (
    <PairingCard
      accessible
      role="status"
      aria-label="Gerando código de pareamento"
      color={COLORS.PRIMARY}
      style={styles.card}
    >
      <ActivityIndicator aria-label="Carregando" size={size ?? spinnerSize} color={color} />
      <FittedText style={styles.message}>{message}</FittedText>
      {timeRemaining !== undefined && (
        <FittedText style={[styles.timeout, timeRemaining < TIMEOUT_WARNING_THRESHOLD_S && styles.warning]}>
          {`⏱️ Timeout em ${timeRemaining}s`}
        </FittedText>
      )}
    </PairingCard>
  );
}

function createStyles(fit: Fit) {
  return {
    spinnerSize: fit(88),
    styles: StyleSheet.create({
      card: { gap: fit(28) },
      message: { color: COLORS.TEXT, fontSize: fit(39), lineHeight: fit(52), textAlign: 'center' },
      timeout: {
        color: COLORS.SECONDARY_TEXT,
        fontSize: fit(34),
        lineHeight: fit(44),
        fontVariant: ['tabular-nums'],
      },
      warning: { color: COLORS.WARNING },
    }),
  };
}
