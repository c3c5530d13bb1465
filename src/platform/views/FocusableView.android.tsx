import { useRef } from 'react';
import { Pressable } from 'react-native';

import type { FocusableViewProps } from './props';

export function FocusableView({
  isFocusable = true,
  neighbours = {},
  onPressIn,
  onPress,
  ...props
}: FocusableViewProps) {
  /** On boxes that don't call themselves televisions, the toolkit tells of each OK twice. The second has no beginning. */
  const hasBegun = useRef(false);
  return (
    <Pressable
      {...props}
      onPressIn={(event) => {
        hasBegun.current = true;
        onPressIn?.(event);
      }}
      onPress={(event) => {
        if (!hasBegun.current) return;
        hasBegun.current = false;
        onPress?.(event);
      }}
      focusable={isFocusable}
      nextFocusUp={neighbours.up}
      nextFocusDown={neighbours.down}
      nextFocusLeft={neighbours.left}
      nextFocusRight={neighbours.right}
    />
  );
}
