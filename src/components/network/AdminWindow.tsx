import type { ReactNode } from 'react';
import { Animated, type StyleProp, StyleSheet, useWindowDimensions, type ViewStyle } from 'react-native';

import { useMountTransition } from '../../hooks/useMountTransition';
import { FocusWindow } from '../FocusWindow';

interface AdminWindowProps {
  /** What it reads to screen readers. */
  label: string;
  /** Where it comes from. */
  entrance: 'fade' | 'slide';
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Covers the whole screen, and keeps the focus until it is gone. */
export function AdminWindow({ label, entrance, style, children }: AdminWindowProps) {
  const { progress } = useMountTransition(true);
  const { height } = useWindowDimensions();
  const arrival =
    entrance === 'fade'
      ? { opacity: progress }
      : // Not in percent, of which Android's animations make nothing at all.
        {
          transform: [{ translateY: progress.interpolate({ inputRange: [0, 1], outputRange: [height, 0] }) }],
        };
  return (
    <FocusWindow aria-label={label} style={StyleSheet.absoluteFill}>
      <Animated.View style={[styles.content, style, arrival]}>{children}</Animated.View>
    </FocusWindow>
  );
}

const styles = StyleSheet.create({ content: { flex: 1 } });
