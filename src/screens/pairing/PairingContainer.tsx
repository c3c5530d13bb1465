import { StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import { selectResetMode, useLocalModeStore } from '../../stores/localModeStore';
import { PairingScreen } from './PairingScreen';
import { usePairingViewModel } from './usePairingViewModel';

export function PairingContainer() {
  const pairing = usePairingViewModel();
  useWayBackToChoice(!pairing.authenticated);
  return (
    <View style={styles.container}>
      <PairingScreen {...pairing} />
    </View>
  );
}

/** Whoever wants no account, or none any more, can choose again. */
function useWayBackToChoice(isWaiting: boolean): void {
  const resetMode = useLocalModeStore(selectResetMode);
  const onPress = () => {
    void resetMode();
    return true;
  };
  useRemoteKeys({ keys: ['back'], onPress }, isWaiting);
}

const styles = StyleSheet.create({
  container: { flex: 1, backgroundColor: COLORS.BACKGROUND },
});
