import { StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { describeUpdateState } from './describeUpdateState';
import { UpdateActionButtons } from './UpdateActionButtons';
import { UpdateErrorDisplay } from './UpdateErrorDisplay';
import { UpdateProgressBar } from './UpdateProgressBar';
import { UpdateStatusBadge } from './UpdateStatusBadge';
import { createStripStyle } from './updateHeaderTheme';
import type { UpdateHeaderState } from './useUpdateHeader';

/** Tells how the logic's updates stand, and lets whoever holds the remote control hurry or postpone them. */
export function UpdateHeader({ header }: { header: UpdateHeaderState }) {
  const { updateStatus: status, showDebugMenu, hasUpdates, remainingTime } = header;
  const { isDownloading, isUpdatePending } = status;
  const styles = useFittedStyles(createStyles);
  const { health, title, message } = describeUpdateState(status);

  return (
    <View role="region" aria-label={title} style={styles.strip}>
      <View style={styles.information}>
        <UpdateStatusBadge
          title={title}
          message={
            health === 'downloading'
              ? `Baixando atualização... ${status.downloadProgress}%`
              : health === 'available'
                ? `${message} (fecha em ${remainingTime}s)`
                : message
          }
          status={status}
          showDebugInfo={showDebugMenu}
        />
        <UpdateErrorDisplay messages={header.getSystemHealthStatus().systemMessages} />
        <UpdateProgressBar
          isDownloading={isDownloading}
          downloadProgress={status.downloadProgress}
          remainingTime={remainingTime}
        />
      </View>
      <UpdateActionButtons
        downloadButtonText={
          isUpdatePending ? 'Instalar Agora' : hasUpdates ? 'Baixar Atualização' : 'Reinstalar App'
        }
        dismissButtonText={hasUpdates ? 'Lembrar Depois' : 'Fechar'}
        isDownloading={isDownloading}
        initiallySelected={hasUpdates ? 'download' : 'dismiss'}
        onDownloadPress={() => void header.handleDownload()}
        onDismissPress={header.handleDismiss}
      />
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    strip: {
      ...createStripStyle(fit),
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      gap: fit(48),
    },
    // Upright there is no room for the buttons beside it.
    information: { flexGrow: 1, flexBasis: fit(720) },
  });
}
