import { useEffect, useState, useSyncExternalStore } from 'react';

import { useShownView } from '../../hooks/app/useShownView';
import { useEventCallback } from '../../hooks/useEventCallback';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import { useUpdateManager } from '../../hooks/useUpdateManager';
import { errorText } from '../../lib/errorText';
import { typedGlobal } from '../../lib/typedGlobal';
import { updateBus, type UpdateBusEvent } from '../../lib/updateBus';
import { getLogger } from '../../services/logging/getLogger';
import { hasInteractiveUi, subscribeInteractiveUi } from '../../services/remoteControl/interactiveUi';
import { safeReload } from '../../services/safeReload';
import { openUpdateHeader } from '../../services/updates/openUpdateHeader';
import { useIdleCountdown } from './useIdleCountdown';

const log = getLogger('update-header');

/**
 * When the header shows, and what its buttons do. It shows by itself for each new update, unless the screen beneath uses
 * the keys or shows a code, and for whoever opens it with the remote control, until it is sent away or nobody presses a
 * key any more.
 */
export function useUpdateHeader() {
  const { updateStatus, ...updates } = useUpdateManager();
  const { isEnabled, isUpdateAvailable, isUpdatePending } = updateStatus;
  const [showDebugMenu, setShowDebugMenu] = useState(false);
  const [dismissedKey, setDismissedKey] = useState<string | null>(null);

  const hasUpdates = isUpdateAvailable || isUpdatePending;
  const updateKey = updateStatus.updateCreatedAt ?? updateStatus.availableVersion ?? 'unknown';
  // It would take the next OK, which is for the screen beneath.
  const usesKeys = useSyncExternalStore(subscribeInteractiveUi, hasInteractiveUi);
  // It would cover the code, which somebody who stands before a new screen reads.
  const isCodeShown = useShownView() === 'pairing';
  const isNews = isEnabled && hasUpdates && updateKey !== dismissedKey;
  const isVisible = showDebugMenu || (isNews && !usesKeys && !isCodeShown);
  useEffect(() => {
    const inputs = { showDebugMenu, isEnabled, isUpdateAvailable, isUpdatePending };
    log.info('Visibility check (no animation)', { ...inputs, isVisible });
  }, [showDebugMenu, isEnabled, isUpdateAvailable, isUpdatePending, isVisible]);

  const hide = () => {
    setShowDebugMenu(false);
    if (hasUpdates) setDismissedKey(updateKey);
  };
  const remainingTime = useIdleCountdown(isVisible ? updateKey : null, () => {
    log.info('Auto-dismiss triggered after 1 minute (UI hide only)');
    hide();
  });

  const handleDismiss = () => {
    log.info('User pressed dismiss button');
    if (hasUpdates) updates.dismissUpdate();
    else log.info('Debug mode dismiss - closing header');
    hide();
  };

  const handleDownload = async () => {
    log.info('User pressed download button', { isUpdateAvailable, isUpdatePending });
    if (isUpdatePending) await updates.applyUpdate();
    else if (isUpdateAvailable) await updates.downloadUpdate();
    else await reinstall();
  };

  const handleBusEvent = useEventCallback(({ type }: UpdateBusEvent) => {
    if (type === 'showHeader') setShowDebugMenu(true);
    else if (type === 'hideHeader') hide();
    else if (type === 'requestCheck') void updates.checkForUpdate();
    else if (isUpdatePending) void updates.applyUpdate();
  });
  useEffect(() => {
    typedGlobal.triggerUpdateDebugMenu = openUpdateHeader;
    const leave = updateBus.on(handleBusEvent);
    return () => {
      leave();
      typedGlobal.triggerUpdateDebugMenu = undefined;
    };
  }, [handleBusEvent]);

  const handleBack = () => {
    log.info('Menu/Back pressed');
    // Whoever only looked hasn't refused anything.
    if (!showDebugMenu) updates.dismissUpdate();
    hide();
    return true;
  };
  useRemoteKeys({ keys: ['back', 'menu'], onPress: handleBack }, isVisible);

  return {
    ...updates,
    updateStatus,
    showDebugMenu,
    isVisible,
    hasUpdates,
    remainingTime,
    handleDownload,
    handleDismiss,
  };
}

export type UpdateHeaderState = ReturnType<typeof useUpdateHeader>;

/** For a screen that behaves oddly: the logic that it has, from its beginning. */
async function reinstall(): Promise<void> {
  log.info('Nenhuma atualização disponível — reinstalando a lógica atual');
  try {
    await safeReload('manual_reinstall', 'UpdateHeader', { force: true });
  } catch (error) {
    log.error('Failed to reload app', { error: errorText(error) });
  }
}
