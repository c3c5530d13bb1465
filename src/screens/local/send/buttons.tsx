/*
 * Draws two buttons that look alike until they have the focus: one is then filled with the brand
 * colour, the other gets a border in it. Both give their label to `FocusableButton` and draw it as
 * fitted text.
 */
import { StyleSheet } from 'react-native';

import { FittedText } from '../../../components/FittedText';
import { FocusableButton } from '../../../components/FocusableButton';
import { COLORS, PLAYER_COLORS } from '../../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../../hooks/useFittedStyles';

interface ButtonProps {
  label: string;
  onPress: () => void;
}

/** What most people want next: it has the focus when its view appears. */
export function FocusButton({ label, onPress }: ButtonProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton
      label={label}
      onPress={onPress}
      hasTVPreferredFocus
      style={styles.button}
      focusedStyle={styles.filled}
    >
      <FittedText style={styles.text}>{label}</FittedText>
    </FocusableButton>
  );
}

/**
 * Doesn't ask for the focus, so it can stand beside a `FocusButton` without competing for it.
 */
export function SecondaryButton({ label, onPress }: ButtonProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton label={label} onPress={onPress} style={styles.button} focusedStyle={styles.outlined}>
      <FittedText style={styles.text}>{label}</FittedText>
    </FocusableButton>
  );
}

/**
 * The border is there from the start, only transparent. `outlined` changes just its colour, so a
 * button keeps its size when the focus comes.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    button: {
      minWidth: fit(360),
      paddingHorizontal: fit(44),
      paddingVertical: fit(18),
      borderWidth: fit(5),
      borderColor: 'transparent',
      backgroundColor: COLORS.SURFACE,
    },
    filled: { outlineWidth: 0, backgroundColor: PLAYER_COLORS.BRAND },
    outlined: { outlineWidth: 0, borderColor: PLAYER_COLORS.BRAND },
    text: { color: COLORS.TEXT, fontSize: fit(38), lineHeight: fit(50), fontWeight: 'bold' },
  });
}
