import { StyleSheet, View } from 'react-native';

import type { GradientViewProps } from './props';

export function GradientView({ gradient, style }: GradientViewProps) {
  return (
    <View style={[styles.frame, style]}>
      <div style={{ flex: 1, backgroundImage: gradient }} />
    </View>
  );
}

const styles = StyleSheet.create({ frame: { overflow: 'hidden' } });
