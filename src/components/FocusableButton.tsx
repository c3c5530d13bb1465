import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Pressable, type StyleProp, type View, type ViewStyle } from 'react-native';

import { COLORS } from '../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../hooks/useFittedStyles';

interface FocusableButtonProps {
  /** What it reads to screen readers. */
  label: string;
  onPress: () => void;
  isDisabled?: boolean;
  /** Takes the focus when it appears, so that the remote control's first press counts. */
  hasTVPreferredFocus?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A control that the remote control reaches, and that shows from afar when it has the focus. */
export function FocusableButton({
  label,
  onPress,
  isDisabled = false,
  hasTVPreferredFocus = false,
  style,
  children,
}: FocusableButtonProps) {
  const styles = useFittedStyles(createStyles);
  const [isFocused, setFocused] = useState(false);
  const button = useRef<View>(null);

  // A television's focus engine obeys the property; a page has to be told, and takes the focus from a disabled button.
  const takesFocus = hasTVPreferredFocus && !isDisabled;
  useEffect(() => {
    if (takesFocus) button.current?.focus();
  }, [takesFocus]);

  return (
    <Pressable
      ref={button}
      role="button"
      aria-label={label}
      disabled={isDisabled}
      hasTVPreferredFocus={hasTVPreferredFocus}
      onPress={() => onPress()}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      style={[styles.button, style, isFocused && styles.focused]}
    >
      {children}
    </Pressable>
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
