/*
 * Draws a title, a text and a row of buttons for the moments when there is nothing to scan: a file
 * has arrived, something failed, or sending isn't possible. It does nothing by itself, as the
 * buttons come as children and bring their own handlers.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { FittedText } from '../../../components/FittedText';
import { COLORS, PLAYER_COLORS } from '../../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../../hooks/useFittedStyles';

interface NoticeProps {
  title: string;
  text: string;
  /**
   * Adds the check mark above the title and changes nothing else. Left out, it counts as false, so
   * failures needn't set it.
   */
  isSuccess?: boolean;
  /** The buttons. */
  children: ReactNode;
}

/** What came of it, and where to go from here. */
export function Notice({ title, text, isSuccess = false, children }: NoticeProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <>
      {isSuccess ? <FittedText style={styles.mark}>✓</FittedText> : null}
      <FittedText role="heading" style={styles.title}>
        {title}
      </FittedText>
      <FittedText style={styles.text}>{text}</FittedText>
      <View style={styles.buttons}>{children}</View>
    </>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    mark: { color: COLORS.SUCCESS, fontSize: fit(180), lineHeight: fit(200), fontWeight: 'bold' },
    title: { color: PLAYER_COLORS.TITLE, fontSize: fit(64), lineHeight: fit(80), fontWeight: 'bold' },
    text: {
      maxWidth: fit(1100),
      color: PLAYER_COLORS.SUBTITLE,
      fontSize: fit(40),
      lineHeight: fit(54),
      textAlign: 'center',
    },
    buttons: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      justifyContent: 'center',
      gap: fit(32),
      marginTop: fit(24),
    },
  });
}
