import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';

import { WebSocketServer, type WebSocket } from 'ws';

import { errorText } from '../../src/lib/errorText';
import type { DeviceFacts } from '../../src/platform/browser/protocol';
import { storedFileResponse } from '../service/fileResponse';
import type { DeviceProcess } from './DeviceProcess';

/** Takes the upgrade requests for `/device`, over which a page talks to the device process. Lets everybody in. */
export function deviceUpgrade(device: DeviceProcess) {
  const server = new WebSocketServer({ noServer: true });
  return (request: IncomingMessage, socket: Duplex, head: Buffer): void =>
    server.handleUpgrade(request, socket, head, (page) => converse(device, page));
}

/** Answers the requests for `/files/...`: the pictures and films that the television has stored. */
export function serveDeviceFile(device: DeviceProcess, request: Request): Response {
  const { pathname } = new URL(request.url);
  try {
    return storedFileResponse(device.folder.resolve(`file://${pathname.slice('/files'.length)}`), request);
  } catch (error) {
    return new Response(errorText(error), { status: 404 });
  }
}

/** The element that tells a page, before its own scripts run, which television it is. */
export function factsScript(facts: DeviceFacts): string {
  return `<script>globalThis.simulatedDevice = ${JSON.stringify(facts).replaceAll('<', '\\u003c')}</script>`;
}

function converse(device: DeviceProcess, page: WebSocket): void {
  const connection = device.connect((message) => page.send(JSON.stringify(message)));
  const hear = async (data: Buffer) => connection.handle(JSON.parse(data.toString('utf8')));
  page.on('message', (data: Buffer) => {
    // Not the error's own text: a reason of more than 123 bytes would end the simulator.
    hear(data).catch(() => page.close(1008, 'This is no call to a television'));
  });
  // A close event follows every error.
  page.on('error', () => undefined);
  page.on('close', () => connection.close());
}
