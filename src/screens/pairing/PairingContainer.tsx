import { StyleSheet, View } from 'react-native';

import { useIsCovered } from '../../components/FocusWindow';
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
  // A removal can bring this screen up beneath an open panel, whose Back it would take.
  const isCovered = useIsCovered();
  useRemoteKeys({ keys: ['back'], onPress }, isWaiting && !isCovered);
}

const styles = StyleSheet.create({
  container: { flex: 1, backgroundColor: COLORS.BACKGROUND },
});
