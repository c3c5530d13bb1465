import { useSyncExternalStore } from 'react';

import {
  getMaintenanceState,
  isMaintenanceModeActive,
  type MaintenanceState,
  subscribeMaintenanceChange,
} from '../../services/deviceControl/maintenanceMode';

export const useMaintenanceMode = (): MaintenanceState =>
  useSyncExternalStore(subscribeMaintenanceChange, getMaintenanceState);

export const useIsMaintenanceActive = (): boolean =>
  useSyncExternalStore(subscribeMaintenanceChange, isMaintenanceModeActive);
