import { StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { PairingScreen } from './PairingScreen';
import { usePairingViewModel } from './usePairingViewModel';

export function PairingContainer() {
  return (
    <View style={styles.container}>
      <PairingScreen {...usePairingViewModel()} />
    </View>
  );
}

const styles = StyleSheet.create({
  container: { flex: 1, backgroundColor: COLORS.BACKGROUND },
});
