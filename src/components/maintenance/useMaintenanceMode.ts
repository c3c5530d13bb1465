import { useSyncExternalStore } from 'react';

import {
  getMaintenanceState,
  isMaintenanceModeActive,
  type MaintenanceState,
  subscribeMaintenanceChange,
} from '../../services/deviceControl/maintenanceMode';

export const useMaintenanceMode = (): MaintenanceState =>
  useSyncExternalStore(subscribeMaintenanceChange, getMaintenanceState);

/** @public For a view that shows nothing else of it. */
export const useIsMaintenanceActive = (): boolean =>
  useSyncExternalStore(subscribeMaintenanceChange, isMaintenanceModeActive);
