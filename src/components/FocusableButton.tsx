import { type ReactNode, type Ref, useState } from 'react';
import type { StyleProp, View, ViewStyle } from 'react-native';

import { COLORS } from '../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../hooks/useFittedStyles';
import { FocusableView, type FocusNeighbours } from '../platform/views';
import { useIsCovered } from './FocusWindow';
import { useAsVisibleControl } from './visibleControls';

interface FocusableButtonProps {
  ref?: Ref<View> | undefined;
  /** What it reads to screen readers. */
  label: string;
  /** What they may add to it: what a press leads to. */
  hint?: string | undefined;
  onPress: () => void;
  onFocus?: () => void;
  isDisabled?: boolean;
  /** Takes the focus when it appears, so that the remote control's first press counts. */
  hasTVPreferredFocus?: boolean;
  /** For a screen that knows better than the focus engine what lies beside it. */
  neighbours?: FocusNeighbours;
  style?: StyleProp<ViewStyle>;
  /** Besides the frame that every button gets with the focus. */
  focusedStyle?: StyleProp<ViewStyle>;
  children: ReactNode | ((isFocused: boolean) => ReactNode);
}

/** A control that the remote control reaches, and that shows from afar when it has the focus. */
export function FocusableButton({
  ref,
  label,
  hint,
  onPress,
  onFocus,
  isDisabled = false,
  hasTVPreferredFocus = false,
  neighbours,
  style,
  focusedStyle,
  children,
}: FocusableButtonProps) {
  const styles = useFittedStyles(createStyles);
  const [isFocused, setFocused] = useState(false);
  const isCovered = useIsCovered();
  /** A window has taken the focus from it: closed, it gives it back. Else the next OK would press something else. */
  const [isAwaitingFocus, setAwaitingFocus] = useState(false);
  if (isCovered && isFocused && !isAwaitingFocus) setAwaitingFocus(true);
  useAsVisibleControl();

  return (
    <FocusableView
      ref={ref}
      role="button"
      aria-label={label}
      accessibilityHint={hint}
      // With the focus on it, it only rests: the system would leave the focus nowhere, or on a button that doesn't show it.
      disabled={isDisabled && !isFocused}
      isFocusable={!isCovered}
      hasTVPreferredFocus={!isCovered && (hasTVPreferredFocus || isAwaitingFocus)}
      neighbours={neighbours}
      onPress={() => {
        if (!isDisabled) onPress();
      }}
      onFocus={() => {
        setFocused(true);
        onFocus?.();
      }}
      onBlur={() => {
        setFocused(false);
        if (!isCovered) setAwaitingFocus(false);
      }}
      style={[styles.button, style, isFocused && [styles.focused, focusedStyle]]}
    >
      {typeof children === 'function' ? children(isFocused) : children}
    </FocusableView>
  );
}

function createStyles(fit: Fit) {
  return {
    button: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: fit(20),
      backgroundColor: COLORS.PRIMARY,
      outlineStyle: 'solid',
      outlineColor: COLORS.TEXT,
      outlineOffset: fit(6),
      outlineWidth: 0,
    },
    focused: { outlineWidth: fit(6), transform: [{ scale: 1.04 }] },
  } satisfies Record<string, ViewStyle>;
}
