/*
 * Draws one answer of the welcome screen as a large button with an optional badge and three texts.
 * The button tells its child function whether it is focused, which recolours badge and title,
 * while the frame and background change through focusedStyle. Sizes pass through fit, which the
 * style hook hands to createStyles.
 */
import { StyleSheet, View } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { FocusableButton } from '../../components/FocusableButton';
import { COLORS, PLAYER_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';

interface ModeCardProps {
  title: string;
  subtitle: string;
  description: string;
  /**
   * An empty string draws no badge either. The badge is not part of the button's label, so it
   * should say nothing that the other texts leave out.
   */
  badge?: string;
  hasInitialFocus?: boolean;
  /**
   * Reaches the button as isDisabled and also dims the card to half its opacity.
   */
  disabled?: boolean;
  onPress: () => void;
}

export function ModeCard({
  title,
  subtitle,
  description,
  badge,
  hasInitialFocus = false,
  disabled = false,
  onPress,
}: ModeCardProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton
      label={`${title}. ${subtitle}. ${description}`}
      isDisabled={disabled}
      hasTVPreferredFocus={hasInitialFocus}
      onPress={onPress}
      style={[styles.card, disabled && styles.disabled]}
      focusedStyle={styles.focused}
    >
      {(isFocused) => (
        <View style={styles.content}>
          {badge ? (
            <FittedText style={[styles.badge, isFocused && styles.focusedBadge]}>{badge}</FittedText>
          ) : null}
          <FittedText style={[styles.title, isFocused && styles.focusedTitle]}>{title}</FittedText>
          <FittedText style={styles.subtitle}>{subtitle}</FittedText>
          <FittedText style={styles.description}>{description}</FittedText>
        </View>
      )}
    </FocusableButton>
  );
}

/**
 * The card has its border from the start, merely transparent, so focus changes a colour and the
 * content doesn't shift. The focused outline of 0 leaves that border as the frame.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    card: {
      width: fit(580),
      minHeight: fit(420),
      alignItems: 'flex-start',
      padding: fit(40),
      borderWidth: fit(6),
      borderColor: 'transparent',
      borderRadius: fit(28),
      backgroundColor: COLORS.SURFACE,
    },
    focused: { outlineWidth: 0, borderColor: PLAYER_COLORS.BRAND, backgroundColor: '#2C2C2E' },
    disabled: { opacity: 0.5 },
    content: { flex: 1, alignItems: 'flex-start', gap: fit(16) },
    badge: {
      paddingHorizontal: fit(18),
      borderRadius: fit(12),
      backgroundColor: COLORS.SUCCESS,
      color: COLORS.BACKGROUND,
      fontSize: fit(28),
      lineHeight: fit(44),
      fontWeight: 'bold',
    },
    focusedBadge: { backgroundColor: PLAYER_COLORS.BRAND },
    title: { color: COLORS.TEXT, fontSize: fit(46), lineHeight: fit(58), fontWeight: 'bold' },
    focusedTitle: { color: PLAYER_COLORS.BRAND },
    subtitle: { color: COLORS.TEXT, fontSize: fit(36), lineHeight: fit(48) },
    description: { color: PLAYER_COLORS.SUBTITLE, fontSize: fit(32), lineHeight: fit(44) },
  });
}
