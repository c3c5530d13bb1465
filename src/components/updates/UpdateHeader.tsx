import { useEffect, useState } from 'react';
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
  const { updateStatus: status, isOpen, hasUpdate, remainingTime, getSystemHealthStatus } = header;
  const { isEnabled, isDownloading, isUpdatePending, updateError } = status;
  const styles = useFittedStyles(createStyles);
  const { health, title, message } = describeUpdateState(status);
  const [systemMessages, setSystemMessages] = useState<readonly string[]>([]);
  useEffect(() => {
    void getSystemHealthStatus().then((answer) => setSystemMessages(answer.systemMessages));
  }, [getSystemHealthStatus, isEnabled, updateError]);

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
          showDebugInfo={isOpen}
        />
        <UpdateErrorDisplay messages={systemMessages} />
        <UpdateProgressBar
          isDownloading={isDownloading}
          downloadProgress={status.downloadProgress}
          remainingTime={remainingTime}
        />
      </View>
      <UpdateActionButtons
        proceedText={isUpdatePending ? 'Instalar Agora' : hasUpdate ? 'Baixar Atualização' : 'Reinstalar App'}
        dismissText={hasUpdate ? 'Lembrar Depois' : 'Fechar'}
        isDownloading={isDownloading}
        initiallySelected={hasUpdate ? 'proceed' : 'dismiss'}
        onProceed={() => void header.proceed()}
        onDismiss={header.dismiss}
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
    information: { flexGrow: 1, flexShrink: 1, flexBasis: fit(720) },
  });
}
