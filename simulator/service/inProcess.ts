import type { MemoryDevice } from '../../src/platform/memory';
import type { ServerAnswer } from '../../src/platform/memory/MemoryServer';
import { SOCKET_STATE, type Socket } from '../../src/platform/transport';
import type { Conversation } from './Conversation';
import type { StandIn } from './StandIn';

/**
 * Puts the stand-in behind whatever a memory device sends, without a network between them. To take the network
 * away, set `device.server.isReachable` to false and `drop()` the open connections.
 */
export function connectInProcess(device: MemoryDevice, standIn: StandIn): void {
  device.server.answer(/^https:/, async ({ url, method, headers, body = null }) => {
    const response = await follow(standIn, new Request(url, { method, headers, body }));
    return {
      status: response.status,
      statusText: response.statusText,
      headers: Object.fromEntries(response.headers),
      ...(await receive(response)),
    };
  });
  // Replaces the device's own `openSocket`. Both flags are read at each call, so a test can change
  // them between two connections.
  Object.assign(device, {
    openSocket: () => new InProcessSocket(standIn, device.server.isReachable && !standIn.refusesConnections),
  });
}

/** As a device does it, without telling the player. */
async function follow(standIn: StandIn, request: Request): Promise<Response> {
  const response = await standIn.handleHttp(request);
  // Any answer with a `location` is followed, whatever its status. A relative address is resolved
  // against the request that led to it, and method and headers go along.
  const location = response.headers.get('location');
  if (!location) return response;
  return follow(standIn, new Request(new URL(location, request.url), request));
}

/** The body, or what came of it before the connection broke. */
async function receive(response: Response): Promise<Pick<ServerAnswer, 'body' | 'breakAfter'>> {
  const chunks: Uint8Array[] = [];
  const whole = () => new Uint8Array(Buffer.concat(chunks));
  const reader = response.body?.getReader();
  try {
    // Ends at the first read without a value, which is the end of the body or, without a reader,
    // the very start.
    for (let next = await reader?.read(); next?.value; next = await reader?.read()) chunks.push(next.value);
    return { body: whole() };
  } catch {
    // Reading failed midway: what had arrived is kept, and its length tells the device where to
    // break.
    return { body: whole(), breakAfter: whole().length };
  }
}

/** A television's own, for a connection that neither opens nor fails. */
const LONGEST_ATTEMPT_MS = 30_000;

/** As on a real network, events come after the call that caused them has returned. */
class InProcessSocket implements Socket {
  readyState: number = SOCKET_STATE.CONNECTING;
  onopen: Socket['onopen'] = null;
  onmessage: Socket['onmessage'] = null;
  onerror: Socket['onerror'] = null;
  onclose: Socket['onclose'] = null;
  private conversation: Conversation | null = null;

  constructor(standIn: StandIn, isReachable: boolean) {
    // Waits a microtask so that the caller can set its handlers first. It may also have closed the
    // socket by then, hence the check.
    queueMicrotask(() => {
      if (this.readyState !== SOCKET_STATE.CONNECTING) return;
      if (!isReachable) this.fail();
      else if (standIn.ignoresConnections) setTimeout(() => this.fail(), LONGEST_ATTEMPT_MS);
      else this.open(standIn);
    });
  }

  send(text: string): void {
    if (this.readyState === SOCKET_STATE.CONNECTING) throw new Error('The socket is still connecting');
    if (this.readyState === SOCKET_STATE.OPEN) queueMicrotask(() => this.conversation?.receive(text));
  }

  close(): void {
    if (this.readyState >= SOCKET_STATE.CLOSING) return;
    const wasOpen = this.readyState === SOCKET_STATE.OPEN;
    this.readyState = SOCKET_STATE.CLOSING;
    queueMicrotask(() => {
      this.conversation?.end();
      this.finish(wasOpen ? 1005 : 1006, '');
    });
  }

  private open(standIn: StandIn): void {
    // Set before `onopen`, whose handler may send at once. That text waits in a microtask until
    // `conversation` is assigned below.
    this.readyState = SOCKET_STATE.OPEN;
    this.onopen?.({ type: 'open' });
    this.conversation = standIn.connect({
      send: (text) => queueMicrotask(() => this.deliver(text)),
      close: (code, reason) => queueMicrotask(() => this.finish(code, reason)),
      drop: () => queueMicrotask(() => this.finish(1006, '')),
    });
  }

  private deliver(text: string): void {
    if (this.readyState === SOCKET_STATE.OPEN) this.onmessage?.({ data: text });
  }

  private fail(): void {
    // The long timer may fire after the socket was closed.
    if (this.readyState !== SOCKET_STATE.CONNECTING) return;
    this.onerror?.({ type: 'error', message: 'Connection refused' });
    this.finish(1006, '');
  }

  private finish(code: number, reason: string): void {
    // Several endings can be queued for one socket; the first one wins, so `onclose` is called
    // once.
    if (this.readyState === SOCKET_STATE.CLOSED) return;
    this.readyState = SOCKET_STATE.CLOSED;
    this.onclose?.({ code, reason, wasClean: code !== 1006 });
  }
}
