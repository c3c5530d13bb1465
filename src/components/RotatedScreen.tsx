import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';

import {
  type ScreenOrientation,
  selectWantedOrientation,
  useOrientationStore,
} from '../stores/orientationStore';

interface RotatedScreenProps {
  children: ReactNode;
  enableRotation?: boolean;
  style?: StyleProp<ViewStyle>;
}

const TURNS: Readonly<Record<ScreenOrientation, string>> = {
  portrait: '0deg',
  landscape: '90deg',
  portrait_inverted: '180deg',
  landscape_inverted: '270deg',
};

/**
 * Turns what it holds as the dashboard asks, for televisions that hang on their side: the system itself can't. What it
 * holds fills the window in every position, and is drawn on through a turn, films included.
 */
export function RotatedScreen({ children, enableRotation = true, style }: RotatedScreenProps) {
  const wanted = useOrientationStore(selectWantedOrientation);
  const { width, height } = useWindowDimensions();
  const orientation = (enableRotation && wanted) || 'portrait';
  const isAcross = orientation === 'landscape' || orientation === 'landscape_inverted';
  const across = { width: height, height: width, top: (height - width) / 2, left: (width - height) / 2 };
  // Android leaves out views that only place others, and would move the films to another parent with the first turn.
  return (
    <View style={[styles.window, style]} collapsable={false}>
      <View
        style={[
          isAcross ? [styles.across, across] : styles.window,
          { transform: [{ rotate: TURNS[orientation] }] },
        ]}
        collapsable={false}
      >
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ window: { flex: 1 }, across: { position: 'absolute' } });
