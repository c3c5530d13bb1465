/*
 * Draws a badge that counts down to the end of the maintenance window given in `state`. One flag,
 * `isShown`, steers the ticking, the mount transition and the pulsing dot together, so they start
 * and stop as one. The remaining time flows from `useRemaining` through `formatClock` into both
 * the visible clock and the spoken label. The visible parts are hidden from screen readers, which
 * get the label of the whole badge instead.
 */
import { memo, useEffect, useState } from 'react';
import { Animated, StyleSheet } from 'react-native';

import { MAINTENANCE_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useMountTransition } from '../../hooks/useMountTransition';
import { usePulse } from '../../hooks/usePulse';
import type { MaintenanceState } from '../../services/deviceControl/maintenanceMode';
import { FittedText } from '../FittedText';
import { formatClock } from './formatClock';

/**
 * The last minute, in which the clock changes colour and the label adds a warning.
 */
const EXPIRING_MS = 60_000;

interface MaintenanceModeIndicatorProps {
  state: MaintenanceState;
  enabled?: boolean;
}

/** Tells a technician that the player lets go of the screen, and for how long. */
export const MaintenanceModeIndicator = memo(function MaintenanceModeIndicator({
  state: { active, until },
  enabled = true,
}: MaintenanceModeIndicatorProps) {
  const styles = useFittedStyles(createStyles);
  const isShown = enabled && active;
  // Null stops the ticking but leaves the last value, so the clock doesn't jump to 00:00 while the
  // badge fades.
  const remainingMs = useRemaining(isShown ? until : null);
  const { shouldRender, progress } = useMountTransition(isShown);
  const dotOpacity = usePulse({ min: 0.35, max: 1, duration: 900, enabled: isShown });
  // Has to stay below all the hooks, which must run on every render.
  if (!shouldRender) return null;

  const clock = formatClock(remainingMs);
  // Zero is left out because it is also the value before the first look. At 60000 ms the clock
  // reads 01:00 and the warning begins; at 60001 it still reads 01:01.
  const isExpiring = remainingMs > 0 && remainingMs <= EXPIRING_MS;
  const label = `Modo manutenção ativo. Kiosk suspenso. Tempo restante ${clock}.`;
  const translateY = progress.interpolate({ inputRange: [0, 1], outputRange: [12, 0] });
  return (
    <Animated.View
      accessible
      role="alert"
      aria-live="polite"
      aria-label={isExpiring ? `${label} Expirando em breve.` : label}
      style={[styles.badge, { opacity: progress, transform: [{ translateY }] }]}
    >
      <Animated.View aria-hidden style={[styles.dot, { opacity: dotOpacity }]} />
      <FittedText aria-hidden numberOfLines={1} style={styles.label}>
        🛠 MANUTENÇÃO · kiosk suspenso
      </FittedText>
      <FittedText aria-hidden numberOfLines={1} style={[styles.clock, isExpiring && styles.expiring]}>
        {clock}
      </FittedText>
    </Animated.View>
  );
});

/** In milliseconds; what fades out keeps its last. */
function useRemaining(until: number | null): number {
  const [remainingMs, setRemainingMs] = useState(0);
  useEffect(() => {
    if (until === null) return;
    // Worked out anew from the end time on each tick, so late ticks don't add up to an error.
    const look = () => setRemainingMs(Math.max(until - Date.now(), 0));
    // Without this first look the clock would stand at its old value for a second.
    look();
    const ticking = setInterval(look, 1000);
    return () => clearInterval(ticking);
  }, [until]);
  return remainingMs;
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    badge: {
      maxWidth: fit(760),
      flexDirection: 'row',
      alignItems: 'center',
      gap: fit(16),
      paddingVertical: fit(12),
      paddingHorizontal: fit(24),
      borderWidth: fit(2),
      borderRadius: fit(16),
      borderColor: MAINTENANCE_COLORS.BORDER,
      backgroundColor: MAINTENANCE_COLORS.SURFACE,
      pointerEvents: 'none',
    },
    dot: {
      width: fit(16),
      height: fit(16),
      borderRadius: fit(8),
      backgroundColor: MAINTENANCE_COLORS.ACCENT,
    },
    label: {
      flexShrink: 1,
      color: MAINTENANCE_COLORS.TEXT,
      fontSize: fit(28),
      lineHeight: fit(38),
      fontWeight: 'bold',
    },
    clock: {
      flexShrink: 0,
      color: MAINTENANCE_COLORS.ACCENT,
      fontSize: fit(28),
      lineHeight: fit(38),
      fontWeight: 'bold',
      fontVariant: ['tabular-nums'],
    },
    expiring: { color: MAINTENANCE_COLORS.EXPIRING },
  });
}
