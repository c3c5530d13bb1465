/**
 * The simulated television's device process. A server mounts it in a few lines:
 *
 *     const device = new DeviceProcess({ folder, resolveHost });
 *     GET /files/...       serveDeviceFile(device, request)
 *     upgrade /device      deviceUpgrade(device)(request, socket, head)
 *     the page's <head>    factsScript(device.facts)
 *
 * `resolveHost` sends a download from one of the service's public hosts to the stand-in:
 *
 *     (address) => new URL(standInPath(address) ?? address, origin).href
 */
export { DeviceProcess, type DeviceProcessOptions } from './DeviceProcess';
export { deviceUpgrade, factsScript, serveDeviceFile } from './endpoint';
export { standInPath } from '../../src/platform/browser/addresses';
