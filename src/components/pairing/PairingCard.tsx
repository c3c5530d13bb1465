import { StyleSheet, View, type ViewProps } from 'react-native';

import { withAlpha } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';

interface PairingCardProps extends ViewProps {
  /** Its tint. */
  color: string;
}

/** The frame in the middle of the screen: the same for every state, so that nothing jumps when they change. */
export function PairingCard({ color, style, ...props }: PairingCardProps) {
  const styles = useFittedStyles(createStyles);
  const tint = { borderColor: withAlpha(color, 0.55), backgroundColor: withAlpha(color, 0.13) };
  return <View {...props} style={[styles.card, tint, style]} />;
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    card: {
      alignItems: 'center',
      justifyContent: 'center',
      width: fit(960),
      minHeight: fit(300),
      paddingHorizontal: fit(24),
      borderRadius: fit(36),
      borderWidth: fit(3),
    },
  });
}
