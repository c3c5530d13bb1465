import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { getLogger } from '../../services/logging/getLogger';
import { RecoveryBoundary, type RecoveryRules } from '../boundaries/RecoveryBoundary';
import { FittedText } from '../FittedText';

const rules: RecoveryRules = {
  log: getLogger('update-error-boundary'),
  caught: 'Update system error caught',
  status: '🔧 Tentando recuperar...',
  // The player does well without these strips: nothing is restarted for them.
  maxRetries: Infinity,
  baseDelayMs: 5000,
  maxDelayMs: 10 * 60_000,
  pauseMs: 0,
  pauseStatus: '',
};

interface UpdateErrorBoundaryProps {
  children: ReactNode;
  fallbackMessage?: string;
  /** Somebody is there to read of the failure; otherwise nothing may lie over the content. */
  isWatched: boolean;
}

export function UpdateErrorBoundary({ children, isWatched, fallbackMessage }: UpdateErrorBoundaryProps) {
  return (
    <RecoveryBoundary rules={rules} fallback={isWatched ? <Failure message={fallbackMessage} /> : null}>
      {children}
    </RecoveryBoundary>
  );
}

function Failure({
  message = 'Houve um problema com o sistema de updates, mas o app continuará funcionando normalmente.',
}: {
  message: string | undefined;
}) {
  const styles = useFittedStyles(createStyles);
  return (
    <View role="alert" style={styles.panel}>
      <FittedText style={styles.title}>🔄 Problema com Updates</FittedText>
      <FittedText style={styles.message}>{message}</FittedText>
      <FittedText style={styles.message}>{rules.status}</FittedText>
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    panel: {
      alignSelf: 'center',
      alignItems: 'center',
      gap: fit(16),
      margin: fit(48),
      padding: fit(40),
      borderRadius: fit(24),
      backgroundColor: COLORS.SURFACE,
    },
    title: { color: COLORS.WARNING, fontSize: fit(40), lineHeight: fit(52), fontWeight: 'bold' },
    message: { color: COLORS.TEXT, fontSize: fit(32), lineHeight: fit(42), textAlign: 'center' },
  });
}
