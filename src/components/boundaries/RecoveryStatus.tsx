/*
 * Draws a spinner and up to four centred lines in the room its parent gives it. It keeps no state
 * of its own: RecoveryBoundary hands it a new status with each retry count, such as
 * 'Reconectando... (2/10)', and takes it away once the children are drawn again.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { FittedText } from '../FittedText';

/**
 * Neither detail nor footer is optional, so a caller has to name both. Undefined and an empty
 * string alike leave the line out.
 */
interface RecoveryStatusProps {
  status: string;
  detail: string | undefined;
  footer: string | undefined;
}

/** What stands in place of a view that can't be drawn, until it can. */
export function RecoveryStatus({ status, detail, footer }: RecoveryStatusProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.screen}>
      <ActivityIndicator size="large" color={COLORS.PRIMARY} />
      <FittedText style={styles.status}>{status}</FittedText>
      <FittedText style={styles.note}>O sistema está se recuperando automaticamente</FittedText>
      {detail ? <FittedText style={[styles.note, styles.detail]}>{detail}</FittedText> : null}
      {footer ? <FittedText style={styles.footer}>{footer}</FittedText> : null}
    </View>
  );
}

/**
 * Standing outside the component, it is the same function at each draw. The detail style adds
 * italics to note and relies on coming after it in the array.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(28),
      backgroundColor: COLORS.BACKGROUND,
    },
    status: { color: COLORS.TEXT, fontSize: fit(48), lineHeight: fit(62), textAlign: 'center' },
    note: { color: COLORS.SECONDARY_TEXT, fontSize: fit(34), lineHeight: fit(44), textAlign: 'center' },
    detail: { fontStyle: 'italic' },
    footer: { color: COLORS.SECONDARY_TEXT, fontSize: fit(24), lineHeight: fit(32), opacity: 0.5 },
  });
}
