/*
 * Draws a signal quality as four bars of rising height, coloured up to the number that the quality
 * stands for and grey beyond it, with a dot in the corner for a protected network.
 */
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import type { SignalQuality } from '../../services/network/wifiNetwork';

const BARS = [1, 2, 3, 4];

/**
 * The Record type makes the compiler demand an entry for each quality.
 */
const QUALITIES: Readonly<Record<SignalQuality, { lit: number; color: string }>> = {
  excellent: { lit: 4, color: ADMIN_COLORS.SUCCESS },
  good: { lit: 3, color: ADMIN_COLORS.SUCCESS_ALT },
  fair: { lit: 2, color: ADMIN_COLORS.WARNING_ALT },
  weak: { lit: 1, color: ADMIN_COLORS.DANGER },
};

interface SignalStrengthIconProps {
  quality: SignalQuality;
  size?: number;
  /** Draws a lock as a dot. */
  isSecure?: boolean;
}

export default function SignalStrengthIcon({
  quality,
  size = 24,
  isSecure = false,
}: SignalStrengthIconProps) {
  const { lit, color } = QUALITIES[quality];
  // The measures follow size. At 24 the bars are 4 wide and 4.2, 8.4, 12.6 and 16.8 high, and the
  // dot measures 6; fair colours the first two bars.
  const dot = size / 4;
  return (
    <View style={[styles.icon, { width: size, height: size }]}>
      {BARS.map((bar) => (
        <View
          key={bar}
          style={{
            width: size / 6,
            height: (bar / 4) * 0.7 * size,
            borderRadius: size / 24,
            backgroundColor: bar <= lit ? color : ADMIN_COLORS.GRAY_600,
          }}
        />
      ))}
      {isSecure ? (
        <View
          style={[styles.lock, { width: dot, height: dot, borderRadius: dot / 2, backgroundColor: color }]}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  icon: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between' },
  lock: { position: 'absolute', right: 0, bottom: 0, borderWidth: 1, borderColor: ADMIN_COLORS.BG_DEEPEST },
});
