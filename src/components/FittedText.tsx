import { Text, type TextProps } from 'react-native';

/** Text already sized for its distance: the system's own text size would push it out of the room kept for it. */
export function FittedText(props: TextProps) {
  return <Text allowFontScaling={false} {...props} />;
}
