import type { MemoryDevice } from '../../src/platform/memory';
import { SOCKET_STATE, type Socket } from '../../src/platform/transport';
import type { Conversation } from './Conversation';
import type { StandIn } from './StandIn';

/**
 * Puts the stand-in behind whatever a memory device sends, without a network between them. To take the network
 * away, set `device.server.isReachable` to false and `drop()` the open connections.
 */
export function connectInProcess(device: MemoryDevice, standIn: StandIn): void {
  device.server.answer(/^https:/, async ({ url, method, headers, body = null }) => {
    const response = await standIn.handleHttp(new Request(url, { method, headers, body }));
    return {
      status: response.status,
      statusText: response.statusText,
      headers: Object.fromEntries(response.headers),
      body: new Uint8Array(await response.arrayBuffer()),
    };
  });
  Object.assign(device, {
    openSocket: () => new InProcessSocket(standIn, device.server.isReachable && !standIn.refusesConnections),
  });
}

/** As on a real network, events come after the call that caused them has returned. */
class InProcessSocket implements Socket {
  readyState: number = SOCKET_STATE.CONNECTING;
  onopen: Socket['onopen'] = null;
  onmessage: Socket['onmessage'] = null;
  onerror: Socket['onerror'] = null;
  onclose: Socket['onclose'] = null;
  private conversation: Conversation | null = null;

  constructor(standIn: StandIn, isReachable: boolean) {
    queueMicrotask(() => {
      if (this.readyState !== SOCKET_STATE.CONNECTING) return;
      if (isReachable) this.open(standIn);
      else this.fail();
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
    this.onerror?.({ type: 'error', message: 'Connection refused' });
    this.finish(1006, '');
  }

  private finish(code: number, reason: string): void {
    if (this.readyState === SOCKET_STATE.CLOSED) return;
    this.readyState = SOCKET_STATE.CLOSED;
    this.onclose?.({ code, reason, wasClean: code !== 1006 });
  }
}
