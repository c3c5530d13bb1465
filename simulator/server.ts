import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import type { Duplex } from 'node:stream';

import { WebSocketServer, type WebSocket } from 'ws';

import { standInPath } from '../src/platform/browser/addresses';
import { answerDashboard } from './dashboard/answerDashboard';
import { DeviceProcess, deviceUpgrade, factsScript, serveDeviceFile } from './device';
import { EntryFolder } from './device/EntryFolder';
import { holdFolder } from './holdFolder';
import { isLocal, reply, toRequest } from './nodeHttp';
import { answerElsewhere, takeOverScript } from './oneWindow';
import { PLAYER, servePage, serveTelevision } from './servePage';
import { ConnectionRefused, failure } from './service/answers';
import { StandIn } from './service/StandIn';

export interface SimulatorOptions {
  /** 0 takes a free one. */
  port: number;
  /** The television's disk. */
  folder: string;
  /** The player, built for a browser. */
  pageFolder: string;
  /** Where phones find the television. Everything else stays on this machine. */
  phoneHost?: string;
  /** Somebody has deleted the television's disk, or too much of it to go on. */
  onDiskLost?: () => void;
}

export interface Simulator {
  /** Where the television is, ending in "/". */
  readonly address: string;
  /** The player alone, as large as the window. */
  readonly playerAddress: string;
  readonly standIn: StandIn;
  close(): Promise<void>;
}

/** A television and a service, reachable from this machine only. */
export async function startSimulator(options: SimulatorOptions): Promise<Simulator> {
  const { port, folder, pageFolder, phoneHost, onDiskLost } = options;
  // First of all: a second simulator must fail here, before it touches the television of the first.
  const releaseFolder = await holdFolder(folder);
  const server = createServer();
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  }).catch((error: unknown) => {
    releaseFolder();
    throw error;
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;

  const device = new DeviceProcess({
    folder,
    ...(onDiskLost && { onDiskLost }),
    ...(phoneHost && { phoneHost }),
    resolveHost: (url) => new URL(standInPath(url) ?? url, address).href,
  });
  const notes = new EntryFolder(device.folder, 'service');
  const standIn = new StandIn(undefined, {
    get: (key) => notes.get(key) ?? undefined,
    set: (key, text) => notes.setMany([[key, text]]),
  });

  const answer = (request: Request): Response | Promise<Response> => {
    const { pathname } = new URL(request.url);
    if (pathname.startsWith('/host/')) return standIn.handleHttp(toPublicRequest(request));
    if (pathname.startsWith('/files/')) return serveDeviceFile(device, request);
    if (/^\/dashboard(\/|$)/.test(pathname)) return answerDashboard({ device, service: standIn }, request);
    if (pathname === '/') return serveTelevision(request);
    if (pathname === PLAYER) device.logic.start();
    return (
      answerElsewhere(request) ?? servePage(pageFolder, factsScript(device.facts) + takeOverScript, request)
    );
  };

  server.on('request', (incoming, outgoing) => {
    const work = isLocal(incoming) ? toRequest(incoming).then(answer) : Promise.resolve(failure(403));
    work
      .then((response) => reply(response, outgoing))
      .catch((error: unknown) => {
        if (!(error instanceof ConnectionRefused)) console.error(error);
        incoming.socket.destroy();
      });
  });

  const openDevice = deviceUpgrade(device);
  const sockets = new WebSocketServer({ noServer: true });
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    // A page that goes away takes its connections with it.
    socket.on('error', () => undefined);
    const isForService = /^\/host\/[^/]+\/ws$/.test(request.url ?? '');
    if (isLocal(request) && request.url === '/device') openDevice(request, socket, head);
    else if (!isLocal(request) || !isForService || standIn.refusesConnections) socket.destroy();
    else if (!standIn.ignoresConnections) {
      sockets.handleUpgrade(request, socket, head, (screen) => converse(standIn, screen));
    }
  });

  // Closing the server alone would wait for the pages to go.
  const connections = new Set<Socket>();
  server.on('connection', (socket) => {
    connections.add(socket);
    socket.on('close', () => connections.delete(socket));
  });

  const close = () =>
    new Promise<void>((resolve) => {
      device.close();
      releaseFolder();
      server.close(() => resolve());
      for (const socket of connections) socket.destroy();
    });
  return { address, playerAddress: new URL(PLAYER, address).href, standIn, close };
}

/** The request as the player addressed it: `/host/NAME/PATH` stands for `https://NAME/PATH`. */
function toPublicRequest(request: Request): Request {
  const { pathname, search } = new URL(request.url);
  return new Request(`https://${pathname.slice('/host/'.length)}${search}`, request);
}

function converse(standIn: StandIn, screen: WebSocket): void {
  const conversation = standIn.connect({
    send: (text) => screen.send(text),
    close: (code, reason) => screen.close(code, reason),
    drop: () => screen.terminate(),
  });
  screen.on('message', (data: Buffer) => conversation.receive(data.toString('utf8')));
  screen.on('close', () => conversation.end());
  // A close event follows every error.
  screen.on('error', () => undefined);
}
