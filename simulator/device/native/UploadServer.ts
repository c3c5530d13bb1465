import { randomUUID } from 'node:crypto';
import { createWriteStream, mkdirSync, rmSync } from 'node:fs';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import { failAfter } from '../../../src/lib/failAfter';
import { InTurn } from '../../../src/lib/InTurn';
import { Listeners } from '../../../src/lib/Listeners';
import type { NativeServiceEvents } from '../../../src/platform/nativeServices';
import type { DeviceFolder } from '../DeviceFolder';

export const UPLOAD_TROUBLES = ['none', 'slow', 'cut', 'full disk', 'no network', 'no server'] as const;
export type UploadTrouble = (typeof UPLOAD_TROUBLES)[number];

type UploadEvent = {
  [Name in 'localUploadAuthAttempt' | 'localUploadReceived']: {
    event: Name;
    payload: NativeServiceEvents[Name];
  };
}['localUploadAuthAttempt' | 'localUploadReceived'];

interface Verdict {
  ok: boolean;
  attemptsLeft: number;
  reason: string | null;
}

/** Of the television's disk, where the player finds what has come. */
const FOLDER = '/cache/uploads';
const DEFAULT_MAX_BYTES = 500 * 1024 ** 2;
const MAX_CODE_BYTES = 1024;
/** A phone's browser opens up to six. */
const MAX_CONNECTIONS = 24;
const MAX_CONNECTIONS_OF_ONE = 6;
const SILENCE_MS = 30_000;
const VERDICT_MS = 15_000;
/** For the answers that are still on their way when the server stops. */
const FAREWELL_MS = 2_000;
/** For a phone to hear the refusal of a film of which it is still sending the rest. */
const REFUSAL_MS = 5_000;
const SLOW_BYTES_PER_SECOND = 300_000;
const CUT_AFTER_BYTES = 50_000;

/** A refusal, in words for whoever holds the phone. */
class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

const TOO_LARGE = new Refusal(413, 'O arquivo não cabe na TV.');

/**
 * What phones on the shop's network reach. Anybody there can, and so can any website that such a phone has open: only the
 * phone whose code was accepted may send one file, from the page that this server has given it.
 */
export class UploadServer {
  trouble: UploadTrouble = 'none';
  private readonly listeners = new Listeners<[UploadEvent]>();
  private readonly turns = new InTurn();
  private server: Server | null = null;
  private readonly sockets = new Set<Socket>();
  private html = '';
  private maxBytes = DEFAULT_MAX_BYTES;
  private readonly waiting = new Map<string, { peer: string; answer: (verdict: Verdict) => void }>();
  /** The phone whose code was accepted. */
  private guest: string | null = null;
  private isOpen = false;
  private transfer: AbortController | null = null;

  /** `host` is the only address that it listens on. */
  constructor(
    private readonly device: DeviceFolder,
    private readonly host = '127.0.0.1',
  ) {
    const folder = device.resolve(FOLDER);
    // What a killed simulator left half-written.
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder);
  }

  /** Where phones find it while it runs. */
  get address(): string | null {
    return this.server && `http://${this.authority}`;
  }

  subscribe(listener: (event: UploadEvent) => void): () => void {
    return this.listeners.add(listener);
  }

  start(): Promise<{ host: string; port: number }> {
    return this.turns.run(async () => {
      await this.close();
      if (this.trouble === 'no network') throw new Error('NO_NETWORK: the television has no address');
      // A film over a slow network takes longer than Node.js gives a request. Silence ends it instead.
      const server = createServer({ requestTimeout: 0, headersTimeout: 10_000 }, (request, response) => {
        this.answer(request, response).catch((error: unknown) => refuse(request, response, error));
      });
      server.maxConnections = MAX_CONNECTIONS;
      server.on('connection', (socket) => this.admit(socket));
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(0, this.host, resolve);
      });
      this.server = server;
      return { host: this.host, port: (server.address() as AddressInfo).port };
    });
  }

  stop(): Promise<void> {
    return this.turns.run(() => this.close());
  }

  resolveAuth(ticket: string, verdict: Verdict): void {
    const attempt = this.waiting.get(ticket);
    if (!attempt) return;
    if (verdict.ok) this.guest = attempt.peer;
    attempt.answer(verdict);
  }

  setUploadAuthorized(isAuthorized: boolean): void {
    this.isOpen = isAuthorized;
  }

  setPageHtml(html: string): void {
    this.html = html;
  }

  setMaxUploadBytes(bytes: number): void {
    this.maxBytes = bytes;
  }

  private get authority(): string {
    return `${this.host}:${(this.server?.address() as AddressInfo | null)?.port}`;
  }

  private admit(socket: Socket): void {
    const ofThisPeer = [...this.sockets].filter((each) => each.remoteAddress === socket.remoteAddress);
    if (ofThisPeer.length >= MAX_CONNECTIONS_OF_ONE) {
      socket.destroy();
      return;
    }
    this.sockets.add(socket);
    socket.setTimeout(SILENCE_MS, () => socket.destroy());
    socket.on('error', () => undefined);
    socket.on('close', () => this.sockets.delete(socket));
  }

  /** The phone that waits for the verdict on its code still hears it. */
  private async close(): Promise<void> {
    const { server } = this;
    this.isOpen = false;
    this.guest = null;
    this.transfer?.abort();
    if (!server) return;
    this.server = null;
    const closed = new Promise<void>((resolve) => server.close(() => resolve()));
    server.closeIdleConnections();
    const farewell = setTimeout(() => server.closeAllConnections(), FAREWELL_MS);
    await closed;
    clearTimeout(farewell);
    this.waiting.clear();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { host, origin } = request.headers;
    // A name of its own that leads here makes another website look like this one.
    if (host !== this.authority || (origin ?? `http://${host}`) !== `http://${host}`) {
      throw new Refusal(403, 'Acesso recusado.');
    }
    switch (`${request.method} ${request.url}`) {
      case 'GET /':
        response.writeHead(200, {
          'content-type': 'text/html; charset=utf-8',
          'cache-control': 'no-store',
          'x-frame-options': 'DENY',
        });
        response.end(this.html);
        return;
      case 'POST /auth':
        return sendJson(response, 200, await this.judge(request));
      case 'POST /upload':
        await this.receive(request);
        return sendJson(response, 200, { ok: true });
      default:
        throw new Refusal(404, 'Página não encontrada.');
    }
  }

  private async judge(request: IncomingMessage): Promise<Verdict> {
    // Another website can't send this type without asking first.
    if (!/^application\/json\b/.test(request.headers['content-type'] ?? '')) {
      throw new Refusal(415, 'Pedido inválido.');
    }
    const code = await readCode(request);
    const ticket = randomUUID();
    const peer = request.socket.remoteAddress ?? '';
    const verdict = new Promise<Verdict>((answer) => this.waiting.set(ticket, { peer, answer }));
    this.listeners.tell({ event: 'localUploadAuthAttempt', payload: { ticket, code } });
    try {
      return await failAfter(verdict, VERDICT_MS, () => new Refusal(504, 'A TV não respondeu.'));
    } finally {
      this.waiting.delete(ticket);
    }
  }

  private async receive(request: IncomingMessage): Promise<void> {
    const { 'x-file-name': name, 'x-file-type': type } = request.headers;
    if (typeof name !== 'string' || typeof type !== 'string') throw new Refusal(400, 'Pedido inválido.');
    if (!this.isOpen || request.socket.remoteAddress !== this.guest) {
      throw new Refusal(403, 'Envio não autorizado. Gere um novo código na TV.');
    }
    if (Number(request.headers['content-length']) > this.maxBytes) throw TOO_LARGE;
    // Its last attempt may still hang in a connection that is long gone.
    this.transfer?.abort();
    const transfer = new AbortController();
    this.transfer = transfer;
    const path = `${FOLDER}/${randomUUID()}`;
    const file = this.device.resolve(path);
    const counter = this.counter(request);
    const target = createWriteStream(file);
    const closed = new Promise<void>((resolve) => target.once('close', () => resolve()));
    request.once('close', () => request.complete || transfer.abort());
    try {
      request.pipe(counter.stream);
      await pipeline(counter.stream, target, { signal: transfer.signal });
      if (!this.isOpen) throw new Refusal(403, 'O tempo para o envio acabou.');
    } catch (error) {
      // One that is still being opened would be there again after its removal.
      await closed;
      rmSync(file, { force: true });
      throw error;
    } finally {
      if (this.transfer === transfer) this.transfer = null;
    }
    // One whole file for each code.
    this.isOpen = false;
    const payload = {
      tempPath: path,
      declaredType: type,
      declaredName: decodeName(name),
      size: counter.size,
    };
    this.listeners.tell({ event: 'localUploadReceived', payload });
  }

  /** Counts what really comes, whatever the phone has announced, and plays the trouble of the day. */
  private counter(request: IncomingMessage) {
    const counter = {
      size: 0,
      stream: new Transform({
        transform: (chunk: Buffer, _, done) => {
          counter.size += chunk.length;
          if (this.trouble === 'cut' && counter.size > CUT_AFTER_BYTES) request.destroy();
          else if (this.trouble === 'full disk') done(new Refusal(507, 'A TV está sem espaço livre.'));
          else if (counter.size > this.maxBytes) done(TOO_LARGE);
          else if (this.trouble !== 'slow') done(null, chunk);
          else setTimeout(() => done(null, chunk), (chunk.length / SLOW_BYTES_PER_SECOND) * 1000);
        },
      }),
    };
    return counter;
  }
}

async function readCode(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > MAX_CODE_BYTES) throw new Refusal(413, 'Pedido inválido.');
    chunks.push(chunk);
  }
  try {
    const { code } = JSON.parse(Buffer.concat(chunks).toString('utf8')) as { code?: unknown };
    if (typeof code === 'string') return code;
  } catch {
    // Below.
  }
  throw new Refusal(400, 'Pedido inválido.');
}

function decodeName(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

function sendJson(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' });
  response.end(JSON.stringify(body));
}

function refuse(request: IncomingMessage, response: ServerResponse, error: unknown): void {
  if (!(error instanceof Refusal) || response.headersSent) {
    response.destroy();
    return;
  }
  request.unpipe().resume();
  setTimeout(() => request.complete || request.destroy(), REFUSAL_MS).unref();
  sendJson(response, error.status, { error: error.message });
}
