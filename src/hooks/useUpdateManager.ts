import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';

import { scheduledReloadServiceLifecycle } from '../services/scheduledReloadServiceLifecycle';
import { updateManagerRuntime } from '../services/updates/updateManagerRuntime';
import { updateService } from '../services/updates/updateService';
import { selectUpdateStatus, useUpdateManagerStore } from '../services/updates/updateStatus';

const { checkForUpdate, downloadUpdate, applyUpdate, dismissUpdate, getSystemHealthStatus } = updateService;
const ACTIONS = { checkForUpdate, downloadUpdate, applyUpdate, dismissUpdate, getSystemHealthStatus };

/** Has the updates run for as long as the component is mounted, and gives what a person can do about them. */
export function useUpdateManagerActions(): typeof ACTIONS {
  useEffect(() => updateManagerRuntime.registerConsumer(), []);
  return ACTIONS;
}

/** The same, with all that is known of the updates. Who needs a single field takes it from `useUpdateManagerStore`. */
export function useUpdateManager() {
  return {
    updateStatus: useUpdateManagerStore(useShallow(selectUpdateStatus)),
    ...useUpdateManagerActions(),
  };
}

/**
 * Has the logic restart once a night for as long as the component is mounted.
 * @public For a view that is drawn without the rest of the player.
 */
export function useScheduledReload(): void {
  useEffect(() => scheduledReloadServiceLifecycle.registerConsumer(), []);
}
