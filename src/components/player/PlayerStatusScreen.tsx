/*
 * Draws a status over the whole screen from a descriptor that already holds its wording. `visible`
 * goes to the mount transition, which says whether anything is drawn and hands back the progress
 * that opacity and position follow together. The same flag has a part in whether the icon pulses.
 * Optional texts take no room when they are missing, and only the offline kind brings the Wi-Fi
 * button.
 */
import { memo } from 'react';
import { ActivityIndicator, Animated, StyleSheet } from 'react-native';

import { PLAYER_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useMountTransition } from '../../hooks/useMountTransition';
import { usePulse } from '../../hooks/usePulse';
import { FittedText } from '../FittedText';
import { WifiButton } from '../network/WifiButton';
import type { PlayerStatus } from './playerStatus';

interface PlayerStatusScreenProps {
  descriptor: PlayerStatus;
  visible?: boolean;
  testID?: string;
}

/** Says over the whole screen why nothing plays. */
export const PlayerStatusScreen = memo(function PlayerStatusScreen({
  descriptor,
  visible = true,
  testID = `player-status-${descriptor.kind}`,
}: PlayerStatusScreenProps) {
  const { kind, icon, title, subtitle, hint, showSpinner, accessibilityLabel } = descriptor;
  const styles = useFittedStyles(createStyles);
  const { shouldRender, progress } = useMountTransition(visible);
  // Both must hold: a quiet wait, which has no spinner, keeps a still icon, and so does a screen
  // that is on its way out.
  const scale = usePulse({ enabled: visible && showSpinner });
  // Must stay below the hooks: React needs the same hooks in the same order at each render, also
  // while nothing is drawn.
  if (!shouldRender) return null;
  // Starts 8 units low and rises into place: progress 0.5 gives 4, and 1 gives 0. On the way out
  // the same numbers run backwards.
  const translateY = progress.interpolate({ inputRange: [0, 1], outputRange: [8, 0] });
  return (
    <Animated.View
      testID={testID}
      role="alert"
      aria-live="polite"
      aria-label={accessibilityLabel}
      style={[StyleSheet.absoluteFill, styles.screen, { opacity: progress, transform: [{ translateY }] }]}
    >
      <Animated.View aria-hidden style={{ transform: [{ scale }] }}>
        <FittedText style={styles.icon}>{icon}</FittedText>
      </Animated.View>
      <FittedText role="heading" style={styles.title}>
        {title}
      </FittedText>
      {subtitle ? <FittedText style={styles.subtitle}>{subtitle}</FittedText> : null}
      {showSpinner ? (
        <ActivityIndicator testID="player-status-spinner" size="large" color={PLAYER_COLORS.BRAND} />
      ) : null}
      {hint ? <FittedText style={styles.hint}>{hint}</FittedText> : null}
      {kind === 'offline' ? <WifiButton /> : null}
    </Animated.View>
  );
});

/**
 * Stands outside the component, so that `useFittedStyles` is handed the same function at each
 * render.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      zIndex: 10,
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(32),
      padding: fit(64),
      backgroundColor: PLAYER_COLORS.BACKDROP,
    },
    icon: { fontSize: fit(112), lineHeight: fit(140) },
    title: {
      color: PLAYER_COLORS.TITLE,
      fontSize: fit(56),
      lineHeight: fit(70),
      fontWeight: 'bold',
      textAlign: 'center',
    },
    subtitle: {
      color: PLAYER_COLORS.SUBTITLE,
      fontSize: fit(36),
      lineHeight: fit(46),
      textAlign: 'center',
    },
    hint: {
      color: PLAYER_COLORS.HINT,
      fontSize: fit(28),
      lineHeight: fit(38),
      fontStyle: 'italic',
      textAlign: 'center',
    },
  });
}
