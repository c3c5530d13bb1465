import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';

import { getLogger } from '../../services/logging/getLogger';
import { NativeUpdateBanner } from './NativeUpdateBanner';
import { UpdateErrorBoundary } from './UpdateErrorBoundary';
import { UpdateHeader } from './UpdateHeader';
import { useUpdateHeader } from './useUpdateHeader';

const log = getLogger('lifecycle');

interface UpdateOverlaysProps {
  /** Told when the header's buttons come and go: nothing else may lie there. */
  onButtons: (areShown: boolean) => void;
}

/** What a person sees of updates, one below the other. */
export function UpdateOverlays({ onButtons }: UpdateOverlaysProps) {
  const header = useUpdateHeader();
  const { isVisible } = header;
  useEffect(() => {
    onButtons(isVisible);
    return () => onButtons(false);
  }, [isVisible, onButtons]);
  return (
    <View style={styles.column}>
      <UpdateErrorBoundary
        isWatched={header.showDebugMenu}
        fallbackMessage="Sistema de updates temporariamente indisponível"
        onError={(error) => log.error('Update header error', { error: error.message })}
      >
        {isVisible ? <UpdateHeader header={header} /> : null}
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

const styles = StyleSheet.create({ column: { gap: 12, pointerEvents: 'box-none' } });
