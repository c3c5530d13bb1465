/*
 * Draws a single button that opens the network settings through their store; the windows
 * themselves are drawn elsewhere, by whatever follows that store.
 */
import { StyleSheet } from 'react-native';

import { COLORS, PLAYER_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { selectOpenModal, useNetworkSettingsStore } from '../../stores/networkSettingsStore';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';

/** For somebody who stands before a screen without a network, and knows none of its hidden sequences. */
export function WifiButton() {
  const styles = useFittedStyles(createStyles);
  // The selector picks the action alone, so changes of networks, errors or passwords in the store
  // don't draw this button again.
  const openModal = useNetworkSettingsStore(selectOpenModal);
  return (
    <FocusableButton label="Configurar Wi-Fi" onPress={() => void openModal()} style={styles.button}>
      <FittedText style={styles.text}>Configurar Wi-Fi</FittedText>
    </FocusableButton>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    button: {
      paddingHorizontal: fit(40),
      paddingVertical: fit(14),
      backgroundColor: COLORS.SURFACE,
      outlineColor: PLAYER_COLORS.BRAND,
    },
    text: { color: COLORS.TEXT, fontSize: fit(34), lineHeight: fit(46) },
  });
}
