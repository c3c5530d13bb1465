import type { TVStoreApi } from '../../state';
import { createConnectionNoticeHandlers } from './connectionNoticeHandlers';
import { createDeviceControlHandlers } from './deviceControlHandlers';
import { createMaintenanceHandlers } from './maintenanceHandlers';
import { createScreenshotHandler } from './screenshotHandler';

/** What the server asks of the device, and what it says about the connection. */
export function createSystemHandlers(store: TVStoreApi) {
  return {
    ...createConnectionNoticeHandlers(store),
    ...createDeviceControlHandlers(store),
    ...createMaintenanceHandlers(store),
    ...createScreenshotHandler(store),
  };
}
