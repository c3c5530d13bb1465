import { StyleSheet } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { FocusableButton } from '../../components/FocusableButton';
import { COLORS, PLAYER_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';

interface FocusButtonProps {
  text: string;
  /** What it reads to screen readers; the default is its text. */
  label?: string;
  hasInitialFocus?: boolean;
  isDisabled?: boolean;
  onPress: () => void;
}

export function FocusButton({
  text,
  label = text,
  hasInitialFocus = false,
  isDisabled = false,
  onPress,
}: FocusButtonProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton
      label={label}
      hasTVPreferredFocus={hasInitialFocus}
      isDisabled={isDisabled}
      onPress={onPress}
      style={[styles.button, isDisabled && styles.disabled]}
      focusedStyle={!isDisabled && styles.focused}
    >
      {(isFocused) => (
        <FittedText style={[styles.text, isFocused && styles.focusedText, isDisabled && styles.disabledText]}>
          {text}
        </FittedText>
      )}
    </FocusableButton>
  );
}

/** Beside a `FocusButton`, for what is wanted less often: it never takes the first focus. */
export function SecondaryButton({ text, onPress }: Pick<FocusButtonProps, 'text' | 'onPress'>) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton label={text} onPress={onPress} style={styles.button} focusedStyle={styles.outlined}>
      <FittedText style={styles.text}>{text}</FittedText>
    </FocusableButton>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    button: {
      minWidth: fit(360),
      paddingHorizontal: fit(44),
      paddingVertical: fit(20),
      backgroundColor: COLORS.SURFACE,
    },
    focused: { outlineWidth: 0, backgroundColor: PLAYER_COLORS.BRAND },
    outlined: { outlineColor: PLAYER_COLORS.BRAND },
    disabled: { opacity: 0.45 },
    text: { color: COLORS.TEXT, fontSize: fit(42), lineHeight: fit(54), fontWeight: 'bold' },
    focusedText: { color: PLAYER_COLORS.BACKDROP },
    disabledText: { color: COLORS.SECONDARY_TEXT },
  });
}
