/*
 * Shows which version runs and what its update is doing, and below or beside it the update's
 * message when there is one. Both texts come from the update store and are joined or chosen anew
 * when it changes.
 */
import { StyleSheet, View } from 'react-native';

import { COLORS } from '../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../hooks/useFittedStyles';
import { useUpdateManagerStore } from '../services/updates/updateStatus';
import { FittedText } from './FittedText';

/** For whoever calls about a screen that doesn't play: which version it runs, and whether a newer one is on its way. */
export function VersionIndicator() {
  // Flags that are off and an empty version drop out before the join, so no stray dash remains:
  // '2.1.0' while downloading gives '2.1.0 - DOWNLOADING...'. The result is a string, which
  // compares by value; the array itself would be a new object at each call.
  const version = useUpdateManagerStore((status) =>
    [
      status.currentVersion,
      status.isUpdateAvailable && 'UPDATE READY!',
      status.isDownloading && 'DOWNLOADING...',
      status.isUpdatePending && 'RESTART TO APPLY',
    ]
      .filter(Boolean)
      .join(' - '),
  );
  const message = useUpdateManagerStore(({ updateMessage }) => updateMessage);
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.line}>
      <FittedText style={styles.text}>{version}</FittedText>
      {message ? <FittedText style={styles.text}>{`Update: ${message}`}</FittedText> : null}
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    line: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', columnGap: fit(24) },
    text: { color: COLORS.TEXT, fontSize: fit(26), lineHeight: fit(34) },
  });
}
