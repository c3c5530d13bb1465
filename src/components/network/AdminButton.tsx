import { ActivityIndicator, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';

interface AdminButtonProps {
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
  style?: StyleProp<ViewStyle>;
  /** Besides the frame that every button gets with the focus. */
  focusedStyle?: StyleProp<ViewStyle>;
}

export function AdminButton({
  text,
  label = text,
  hint,
  color = ADMIN_COLORS.SURFACE_NAVY,
  onPress,
  isResting = false,
  isBusy = false,
  hasTVPreferredFocus = false,
  style,
  focusedStyle,
}: AdminButtonProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton
      label={label}
      hint={hint}
      hasTVPreferredFocus={hasTVPreferredFocus}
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
