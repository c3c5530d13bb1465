/*
 * Lists the given messages under a heading in a framed box, and draws nothing at all for an empty
 * list.
 */
import { StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { FittedText } from '../FittedText';
import { TV_COLORS } from './updateHeaderTheme';

/** What keeps the updates from working, if anything does. */
export function UpdateErrorDisplay({ messages }: { messages: readonly string[] }) {
  const styles = useFittedStyles(createStyles);
  // Comes after the hook, which has to run on every render, even when there is nothing to show.
  if (messages.length === 0) return null;
  return (
    <View style={styles.box}>
      <FittedText style={styles.text}>⚠️ Aviso do Sistema:</FittedText>
      {messages.map((message) => (
        <FittedText key={message} style={styles.text}>{`• ${message}`}</FittedText>
      ))}
    </View>
  );
}

/**
 * Messages serve as keys in the list above, so no two of them may be alike.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    box: {
      marginTop: fit(16),
      padding: fit(16),
      borderWidth: fit(3),
      borderRadius: fit(12),
      borderColor: TV_COLORS.WARNING_ORANGE,
    },
    text: { color: TV_COLORS.MESSAGE_TEXT, fontSize: fit(28), lineHeight: fit(38) },
  });
}
