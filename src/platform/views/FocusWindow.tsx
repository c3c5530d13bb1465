import { View, type ViewProps } from 'react-native';

/** A panel over the screen that the focus doesn't leave. One of its controls should prefer the focus, to bring it in. */
export function FocusWindow(props: ViewProps) {
  return <View role="dialog" {...props} aria-modal />;
}
