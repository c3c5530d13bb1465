import { TVFocusGuideView, type ViewProps } from 'react-native';

export function FocusWindow(props: ViewProps) {
  return (
    <TVFocusGuideView
      role="dialog"
      {...props}
      autoFocus
      trapFocusUp
      trapFocusDown
      trapFocusLeft
      trapFocusRight
    />
  );
}
