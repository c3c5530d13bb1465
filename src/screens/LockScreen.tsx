import { StyleSheet, View } from 'react-native';

import { FittedText } from '../components/FittedText';
import { COLORS } from '../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../hooks/useFittedStyles';

/** Stands in place of everything while the dashboard has the screen locked. */
export function LockScreen() {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.screen}>
      <LockIcon />
      <FittedText style={styles.title}>TV Bloqueada</FittedText>
      <FittedText style={styles.line}>Consulte o painel para mais informações</FittedText>
      <FittedText style={styles.footer}>Quenvaris</FittedText>
    </View>
  );
}

/** A padlock out of plain shapes: not every television has the sign in its letters. */
export function LockIcon() {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.icon}>
      <View style={styles.shackle} />
      <View style={styles.body}>
        <View style={styles.keyhole} />
      </View>
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(32),
      backgroundColor: COLORS.BACKGROUND,
    },
    icon: { alignItems: 'center' },
    shackle: {
      width: fit(96),
      height: fit(84),
      marginBottom: fit(-16),
      borderWidth: fit(18),
      borderTopLeftRadius: fit(48),
      borderTopRightRadius: fit(48),
      borderColor: COLORS.ERROR,
    },
    body: {
      width: fit(160),
      height: fit(120),
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: fit(18),
      backgroundColor: COLORS.ERROR,
    },
    keyhole: {
      width: fit(24),
      height: fit(44),
      borderRadius: fit(12),
      backgroundColor: COLORS.BACKGROUND,
    },
    title: { color: COLORS.TEXT, fontSize: fit(72), lineHeight: fit(90), fontWeight: 'bold' },
    line: { color: COLORS.SECONDARY_TEXT, fontSize: fit(40), lineHeight: fit(52) },
    footer: {
      position: 'absolute',
      bottom: '8%',
      color: COLORS.SECONDARY_TEXT,
      fontSize: fit(32),
      lineHeight: fit(42),
    },
  });
}
