/*
 * Shows how far each started key sequence has come, one row for each, as a label and a count such
 * as "3/4". It keeps no state: the progress comes in as `combos`, and `getVisibleCombos` leaves
 * out what hasn't begun and sorts the rest by share. With 2/8 and 3/4 under way, 3/4 stands on
 * top.
 */
import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import type { ComboProgress } from '../../services/remoteControl/comboProgress';
import { FittedText } from '../FittedText';
import { getVisibleCombos } from './getVisibleCombos';

interface AdminComboProgressOverlayProps {
  combos: readonly ComboProgress[];
  enabled?: boolean;
}

/** Lets whoever types a hidden sequence see that its keys are counted. */
export function AdminComboProgressOverlay({ combos, enabled = true }: AdminComboProgressOverlayProps) {
  const styles = useFittedStyles(createStyles);
  // Worked out again only for a new array: progress written into the old one would not be seen
  // here.
  const visible = useMemo(() => getVisibleCombos(combos), [combos]);
  // Comes after the hooks, whose order must not change between renders. With nothing begun, not
  // even an empty box is drawn.
  if (!enabled || visible.length === 0) return null;
  return (
    <View role="alert" aria-live="polite" style={styles.box}>
      {visible.map(({ id, label, progress, total }) => (
        <View key={id} style={styles.row}>
          <FittedText numberOfLines={1} style={[styles.text, styles.label]}>
            {label}
          </FittedText>
          <FittedText style={[styles.text, styles.progress]}>{`${progress}/${total}`}</FittedText>
        </View>
      ))}
    </View>
  );
}

/**
 * The box lets touches through to what lies beneath. Digits of equal width keep the count steady
 * while it grows, and a long label shrinks to leave it room.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    box: {
      maxWidth: fit(640),
      gap: fit(8),
      paddingVertical: fit(16),
      paddingHorizontal: fit(24),
      borderWidth: fit(2),
      borderRadius: fit(16),
      borderColor: ADMIN_COLORS.GRAY_200,
      backgroundColor: ADMIN_COLORS.SCRIM,
      pointerEvents: 'none',
    },
    row: { flexDirection: 'row', justifyContent: 'space-between', gap: fit(32) },
    text: { color: ADMIN_COLORS.TEXT, fontSize: fit(34), lineHeight: fit(46) },
    label: { flexShrink: 1 },
    progress: { fontWeight: 'bold', fontVariant: ['tabular-nums'] },
  });
}
