import { SOCKET_STATE, type Socket, type SocketOpener } from '../transport';

/** A socket whose other end is the test. */
export class MemorySocket implements Socket {
  readyState: number = SOCKET_STATE.CONNECTING;
  readonly sent: string[] = [];
  onopen: Socket['onopen'] = null;
  onmessage: Socket['onmessage'] = null;
  onerror: Socket['onerror'] = null;
  onclose: Socket['onclose'] = null;

  constructor(
    readonly url: string,
    private readonly closesAtOnce: () => boolean,
  ) {}

  send(text: string): void {
    if (this.readyState === SOCKET_STATE.CONNECTING) throw new Error('The socket is still connecting');
    if (this.readyState === SOCKET_STATE.OPEN) this.sent.push(text);
  }

  close(): void {
    if (this.readyState >= SOCKET_STATE.CLOSING) return;
    const wasOpen = this.readyState === SOCKET_STATE.OPEN;
    this.readyState = SOCKET_STATE.CLOSING;
    if (this.closesAtOnce()) queueMicrotask(() => this.end(wasOpen ? 1005 : 1006));
  }

  /** The other end takes the connection. */
  accept(): void {
    if (this.readyState !== SOCKET_STATE.CONNECTING) return;
    this.readyState = SOCKET_STATE.OPEN;
    this.onopen?.({ type: 'open' });
  }

  /** A text arrives as it is, anything else as JSON. */
  receive(data: unknown): void {
    this.onmessage?.({ data: typeof data === 'string' ? data : JSON.stringify(data) });
  }

  /** Reports an error; a real connection then ends with code 1006. */
  fail(message = 'Connection lost'): void {
    this.onerror?.({ type: 'error', message });
  }

  /** The connection is over: the other end closed it, or it broke (1006). */
  end(code = 1000, reason = ''): void {
    if (this.readyState === SOCKET_STATE.CLOSED) return;
    this.readyState = SOCKET_STATE.CLOSED;
    this.onclose?.({ code, reason, wasClean: code !== 1006 });
  }
}

export class MemorySockets {
  /** Every socket that was ever asked for, the oldest first. */
  readonly opened: MemorySocket[] = [];
  /** False leaves a socket that its owner closes in state CLOSING until the test ends it. */
  closeAtOnce = true;
  /** Thrown at the next opening. */
  refusal: Error | null = null;

  readonly open: SocketOpener = (url) => {
    if (this.refusal) {
      const error = this.refusal;
      this.refusal = null;
      throw error;
    }
    const socket = new MemorySocket(url, () => this.closeAtOnce);
    this.opened.push(socket);
    return socket;
  };

  reset(): void {
    this.opened.length = 0;
    this.closeAtOnce = true;
    this.refusal = null;
  }

  get newest(): MemorySocket {
    const socket = this.opened.at(-1);
    if (!socket) throw new Error('No socket was opened');
    return socket;
  }
}
