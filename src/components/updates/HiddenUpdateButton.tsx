import { StyleSheet } from 'react-native';

import { FocusableView } from '../../platform/views';
import { getLogger } from '../../services/logging/getLogger';
import { openUpdateHeader } from '../../services/updates/openUpdateHeader';
import { showsContent, viewOf } from '../../stores/shownView';
import { useTVStore } from '../../stores/tv/tvStore';
import { useHasVisibleControls } from '../visibleControls';

const log = getLogger('lifecycle');

/**
 * What has the focus while there is nothing to choose: a television gives its keys only to an application with something
 * in focus. OK opens the update header, unless that would cover what the shop shows.
 */
export function HiddenUpdateButton() {
  const hasVisibleControls = useHasVisibleControls();
  const handlePress = () => {
    if (showsContent(viewOf(useTVStore.getState()))) return;
    log.info('Secret button pressed - activating sequence');
    openUpdateHeader();
  };
  return (
    <FocusableView
      // The focus must not go where nobody sees it.
      isFocusable={!hasVisibleControls}
      hasTVPreferredFocus={!hasVisibleControls}
      role="button"
      aria-label="Atualizações"
      onPress={handlePress}
      style={styles.button}
    />
  );
}

const styles = StyleSheet.create({
  button: { position: 'absolute', left: 0, bottom: 0, width: 1, height: 1, opacity: 0, zIndex: -1 },
});
