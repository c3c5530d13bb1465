/**
 * The simulated television's device process. A server mounts it in a few lines:
 *
 *     const device = new DeviceProcess({ folder });
 *     GET /files/...       serveDeviceFile(device, request)
 *     upgrade /device      deviceUpgrade(device)(request, socket, head)
 *     the page's <head>    factsScript(device.facts)
 */
export { DeviceProcess } from './DeviceProcess';
export { deviceUpgrade, factsScript, serveDeviceFile } from './endpoint';
