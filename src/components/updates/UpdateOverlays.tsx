import { StyleSheet, View } from 'react-native';

import { NativeUpdateBanner } from './NativeUpdateBanner';
import { UpdateErrorBoundary } from './UpdateErrorBoundary';
import { UpdateHeader } from './UpdateHeader';
import { useUpdateHeader } from './useUpdateHeader';

/** What a person sees of updates, from the top edge down, above whatever plays. */
export function UpdateOverlays() {
  const header = useUpdateHeader();
  return (
    <View style={styles.top}>
      <UpdateErrorBoundary
        isWatched={header.isOpen}
        fallbackMessage="Erro no sistema de updates. O app continuará funcionando normalmente."
      >
        {header.isVisible ? <UpdateHeader header={header} /> : null}
      </UpdateErrorBoundary>
      <UpdateErrorBoundary isWatched={header.isOpen} fallbackMessage="Erro no banner de atualização nativa.">
        <NativeUpdateBanner />
      </UpdateErrorBoundary>
    </View>
  );
}

const styles = StyleSheet.create({
  top: { position: 'absolute', top: 0, left: 0, right: 0, zIndex: 200, pointerEvents: 'box-none' },
});
