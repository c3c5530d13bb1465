import { View } from 'react-native';

import type { GradientViewProps } from './props';

export function GradientView({ gradient, style }: GradientViewProps) {
  return <View style={[{ experimental_backgroundImage: gradient }, style]} />;
}
