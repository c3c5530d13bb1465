import { StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { FittedText } from '../FittedText';
import { PairingCard } from './PairingCard';

interface PairingSuccessProps {
  userId: string | null;
  /** Why there is still nothing to play. */
  orphanMessage: string | null;
}

export function PairingSuccess({ userId, orphanMessage }: PairingSuccessProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.block}>
      <PairingCard color={COLORS.SUCCESS} style={styles.card}>
        <FittedText style={styles.icon}>✅</FittedText>
        <FittedText style={styles.text}>Pareamento realizado com sucesso!</FittedText>
        {userId ? <FittedText style={styles.user}>{`Usuário: ${userId.slice(0, 8)}...`}</FittedText> : null}
      </PairingCard>
      <FittedText style={[styles.next, orphanMessage !== null && styles.warning]}>
        {orphanMessage ?? 'Aguardando lista de mídias...'}
      </FittedText>
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    block: { alignItems: 'center', gap: fit(40) },
    card: { gap: fit(12) },
    icon: { color: COLORS.SUCCESS, fontSize: fit(80), lineHeight: fit(100) },
    text: {
      color: COLORS.TEXT,
      fontSize: fit(44),
      lineHeight: fit(58),
      fontWeight: '600',
      textAlign: 'center',
    },
    user: { color: COLORS.SECONDARY_TEXT, fontSize: fit(34), lineHeight: fit(44) },
    next: {
      color: COLORS.SECONDARY_TEXT,
      fontSize: fit(44),
      lineHeight: fit(58),
      textAlign: 'center',
    },
    warning: { color: COLORS.WARNING },
  });
}
