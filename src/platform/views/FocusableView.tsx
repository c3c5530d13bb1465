import { useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { Pressable, type View } from 'react-native';

import { nameNeighbours } from '../browser/PageFocus';
import type { FocusableViewProps } from './props';

export function FocusableView({
  ref,
  isFocusable = true,
  hasTVPreferredFocus = false,
  neighbours = {},
  ...props
}: FocusableViewProps) {
  const view = useRef<View>(null);
  useImperativeHandle<View | null, View | null>(ref, () => view.current, []);
  useLayoutEffect(() => nameNeighbours(view.current, neighbours));
  useLayoutEffect(() => {
    if (hasTVPreferredFocus) view.current?.focus();
  }, [hasTVPreferredFocus]);
  return <Pressable ref={view} {...props} {...(!isFocusable && { tabIndex: -1 })} />;
}
