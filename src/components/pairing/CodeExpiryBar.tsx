import { Animated, Easing, StyleSheet, View } from 'react-native';

import { COLORS, withAlpha } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useGlide } from '../../hooks/useGlide';
import { usePulse } from '../../hooks/usePulse';
import { FittedText } from '../FittedText';
import { pairingProgressColor, pairingProgressPercent } from './expiryProgress';

/** Nearly until the next second's step, so that the fill moves evenly. */
const FILL_MOVE_MS = 950;

interface CodeExpiryBarProps {
  /** In seconds. */
  timeRemaining: number;
  isExpired: boolean;
}

export function CodeExpiryBar({ timeRemaining, isExpired }: CodeExpiryBarProps) {
  const { styles, trackWidth } = useFittedStyles(createStyles);
  const seconds = Math.max(timeRemaining, 0);
  const percent = pairingProgressPercent(seconds);
  const shownPercent = useGlide(percent, FILL_MOVE_MS, Easing.linear);
  const hintOpacity = usePulse({ min: 0.6, max: 1, duration: 700, enabled: isExpired });

  // A full-width fill pushed out of its track to the left: unlike a width, that moves without a new layout each frame.
  const translateX = shownPercent.interpolate({ inputRange: [0, 100], outputRange: [-trackWidth, 0] });

  return (
    <View style={styles.bar}>
      <FittedText style={styles.label}>{`Código expira em ${seconds}s`}</FittedText>
      <View
        accessible
        role="progressbar"
        aria-label={`Código expira em ${seconds} segundos`}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(percent)}
        style={styles.track}
      >
        <Animated.View
          style={[
            styles.fill,
            { backgroundColor: pairingProgressColor(seconds), transform: [{ translateX }] },
          ]}
        />
      </View>
      {isExpired && (
        <Animated.View style={{ opacity: hintOpacity }}>
          <FittedText style={styles.hint}>⏰ Código expirado — gerando novo código…</FittedText>
        </Animated.View>
      )}
    </View>
  );
}

function createStyles(fit: Fit) {
  const trackWidth = fit(960);
  return {
    trackWidth,
    styles: StyleSheet.create({
      bar: { width: trackWidth, gap: fit(16) },
      // From the left, so that only its end moves when the seconds lose a digit.
      label: {
        color: COLORS.SECONDARY_TEXT,
        fontSize: fit(36),
        lineHeight: fit(48),
        fontVariant: ['tabular-nums'],
      },
      track: {
        height: fit(16),
        borderRadius: fit(8),
        backgroundColor: withAlpha(COLORS.TEXT, 0.14),
        overflow: 'hidden',
      },
      fill: { width: '100%', height: '100%', borderRadius: fit(8) },
      hint: { color: COLORS.WARNING, fontSize: fit(36), lineHeight: fit(48) },
    }),
  };
}
