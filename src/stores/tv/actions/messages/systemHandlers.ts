import type { GetTVStore, SetTVStore } from '../../state';
import { createConnectionNoticeHandlers } from './connectionNoticeHandlers';
import { createDeviceControlHandlers } from './deviceControlHandlers';
import { createMaintenanceHandlers } from './maintenanceHandlers';
import { createScreenshotHandler } from './screenshotHandler';

/** What the server asks of the device, and what it says about the connection. */
export function createSystemHandlers(set: SetTVStore, get: GetTVStore) {
  return {
    ...createConnectionNoticeHandlers(set, get),
    ...createDeviceControlHandlers(get),
    ...createMaintenanceHandlers(get),
    ...createScreenshotHandler(get),
  };
}
