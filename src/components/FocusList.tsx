import type { Ref } from 'react';
import { ScrollView, type ScrollViewProps } from 'react-native';

import { useIsCovered } from './FocusWindow';

interface FocusListProps extends ScrollViewProps {
  ref?: Ref<ScrollView>;
  hasControls?: boolean;
}

/** Scrolls with the focus. Where nothing in it can have that, Android would give it to the list, which shows it nowhere. */
export function FocusList({ hasControls = true, ...props }: FocusListProps) {
  const isCovered = useIsCovered();
  return <ScrollView {...props} scrollEnabled={hasControls && !isCovered} />;
}
