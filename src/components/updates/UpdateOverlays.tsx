import { StyleSheet, View } from 'react-native';

import { CROPPED_EDGE } from '../../constants/picture';
import { getLogger } from '../../services/logging/getLogger';
import { NativeUpdateBanner } from './NativeUpdateBanner';
import { UpdateErrorBoundary } from './UpdateErrorBoundary';
import { UpdateHeader } from './UpdateHeader';
import { useUpdateHeader } from './useUpdateHeader';

const log = getLogger('lifecycle');

/** What a person sees of updates, from the top edge down, above whatever plays. */
export function UpdateOverlays() {
  const header = useUpdateHeader();
  return (
    <View style={styles.top}>
      <UpdateErrorBoundary
        isWatched={header.showDebugMenu}
        fallbackMessage="Sistema de updates temporariamente indisponível"
        onError={(error) => log.error('Update header error', { error: error.message })}
      >
        {header.isVisible ? <UpdateHeader header={header} /> : null}
      </UpdateErrorBoundary>
      <UpdateErrorBoundary
        isWatched={header.showDebugMenu}
        fallbackMessage="Erro no banner de atualização nativa."
      >
        <NativeUpdateBanner />
      </UpdateErrorBoundary>
    </View>
  );
}

const styles = StyleSheet.create({
  top: {
    position: 'absolute',
    top: CROPPED_EDGE,
    left: CROPPED_EDGE,
    right: CROPPED_EDGE,
    zIndex: 200,
    gap: 12,
    pointerEvents: 'box-none',
  },
});
