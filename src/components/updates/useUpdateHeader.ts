import { useEffect, useState } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { useUpdateManager } from '../../hooks/useUpdateManager';
import { errorText } from '../../lib/errorText';
import { typedGlobal } from '../../lib/typedGlobal';
import { updateBus, type UpdateBusEvent } from '../../lib/updateBus';
import { device } from '../../platform';
import { getLogger } from '../../services/logging/getLogger';
import { safeReload } from '../../services/safeReload';
import { useIdleCountdown } from './useIdleCountdown';

const log = getLogger('update-header');

/**
 * When the header shows, and what its buttons do. It shows by itself for each new update, and for whoever opens it with
 * the remote control, until it is sent away or nobody presses a key any more.
 */
export function useUpdateHeader() {
  const { updateStatus, ...updates } = useUpdateManager();
  const { isEnabled, isUpdateAvailable, isUpdatePending } = updateStatus;
  const [isOpen, setOpen] = useState(false);
  const [dismissedUpdate, setDismissedUpdate] = useState<string | null>(null);

  const hasUpdate = isUpdateAvailable || isUpdatePending;
  const update = updateStatus.updateCreatedAt ?? updateStatus.availableVersion ?? 'unknown';
  const isVisible = isOpen || (isEnabled && hasUpdate && update !== dismissedUpdate);

  const hide = () => {
    setOpen(false);
    if (hasUpdate) setDismissedUpdate(update);
  };
  const remainingTime = useIdleCountdown(isVisible ? update : null, () => {
    log.info('Auto-dismiss triggered after 1 minute (UI hide only)');
    hide();
  });

  const dismiss = useEventCallback(() => {
    log.info('User pressed dismiss button');
    if (hasUpdate) updates.dismissUpdate();
    hide();
  });

  const proceed = async () => {
    log.info('User pressed download button', { isUpdateAvailable, isUpdatePending });
    if (isUpdatePending) await updates.applyUpdate();
    else if (isUpdateAvailable) await updates.downloadUpdate();
    else await reinstall();
  };

  const handleBusEvent = useEventCallback(({ type }: UpdateBusEvent) => {
    if (type === 'showHeader') setOpen(true);
    else if (type === 'hideHeader') hide();
    else if (type === 'requestCheck') void updates.checkForUpdate();
    else if (isUpdatePending) void updates.applyUpdate();
  });
  useEffect(() => {
    typedGlobal.triggerUpdateDebugMenu = () => {
      updateBus.emit({ type: 'requestCheck' });
      updateBus.emit({ type: 'showHeader' });
    };
    const leave = updateBus.on(handleBusEvent);
    return () => {
      leave();
      typedGlobal.triggerUpdateDebugMenu = undefined;
    };
  }, [handleBusEvent]);

  useEffect(() => {
    if (!isVisible) return;
    return device.nativeServices.on('onTVKeyEvent', ({ keyName, action }) => {
      if (action === 'down' && (keyName === 'back' || keyName === 'menu')) dismiss();
    });
  }, [isVisible, dismiss]);

  return { ...updates, updateStatus, isOpen, isVisible, hasUpdate, remainingTime, proceed, dismiss };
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
