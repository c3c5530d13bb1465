import type { Ref } from 'react';
import { ActivityIndicator, type StyleProp, StyleSheet, type View, type ViewStyle } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import type { FocusNeighbours } from '../../platform/views';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';

interface AdminButtonProps {
  ref?: Ref<View> | undefined;
  text: string;
  /** What it reads to screen readers, when that is more than its text. */
  label?: string;
  hint?: string;
  color?: string;
  onPress: () => void;
  /** Does nothing for the moment, and looks like it. The focus stays: it must never be lost. */
  isResting?: boolean;
  /** Stands in place of the text. */
  isBusy?: boolean;
  hasTVPreferredFocus?: boolean;
  neighbours?: FocusNeighbours;
  style?: StyleProp<ViewStyle>;
  /** Besides the frame that every button gets with the focus. */
  focusedStyle?: StyleProp<ViewStyle>;
}

export function AdminButton({
  ref,
  text,
  label = text,
  hint,
  color = ADMIN_COLORS.SURFACE_NAVY,
  onPress,
  isResting = false,
  isBusy = false,
  hasTVPreferredFocus = false,
  neighbours = {},
  style,
  focusedStyle,
}: AdminButtonProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton
      ref={ref}
      label={label}
      hint={hint}
      hasTVPreferredFocus={hasTVPreferredFocus}
      neighbours={neighbours}
      onPress={isResting ? () => undefined : onPress}
      style={[styles.button, { backgroundColor: color }, isResting && styles.resting, style]}
      focusedStyle={[styles.focused, focusedStyle]}
    >
      {isBusy ? (
        <ActivityIndicator color={ADMIN_COLORS.TEXT} />
      ) : (
        <FittedText numberOfLines={1} style={styles.text}>
          {text}
        </FittedText>
      )}
    </FocusableButton>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    button: { minHeight: fit(84), paddingHorizontal: fit(36), outlineColor: ADMIN_COLORS.ACCENT_LIGHT },
    focused: { outlineWidth: fit(8) },
    resting: { backgroundColor: ADMIN_COLORS.GRAY_700 },
    text: { color: ADMIN_COLORS.TEXT, fontSize: fit(36), lineHeight: fit(50), fontWeight: 'bold' },
  });
}
