import { Pressable } from 'react-native';

import type { FocusableViewProps } from './props';

export function FocusableView({ isFocusable = true, neighbours = {}, ...props }: FocusableViewProps) {
  return (
    <Pressable
      {...props}
      focusable={isFocusable}
      nextFocusUp={neighbours.up}
      nextFocusDown={neighbours.down}
      nextFocusLeft={neighbours.left}
      nextFocusRight={neighbours.right}
    />
  );
}
