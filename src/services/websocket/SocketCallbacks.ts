import { guarded } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import type { IncomingMessage } from './socketTypes';

const log = getLogger('web-socket');

/** What the socket's owner is told. Those that give `unknown` may be asynchronous. */
interface Callbacks {
  onMessage: (message: IncomingMessage) => void;
  onOpen: () => unknown;
  onClose: () => unknown;
  onDefinitiveUnpair: (reason: string) => void;
  onError: (error: unknown) => unknown;
  onReconnectSuccess: () => unknown;
}

/** How the owner of the socket service hears of its connection: one callback of each kind. */
export abstract class SocketCallbacks {
  protected readonly callbacks: Partial<Callbacks> = {};

  onMessageReceived(callback: Callbacks['onMessage']): void {
    this.callbacks.onMessage = callback;
  }

  /** The socket has opened, and may still turn out to be of no use. */
  onConnectionOpen(callback: Callbacks['onOpen']): void {
    this.callbacks.onOpen = callback;
  }

  /** Told once for every attempt that has come to its end; by `disconnect` before it returns. */
  onConnectionClose(callback: Callbacks['onClose']): void {
    this.callbacks.onClose = callback;
  }

  onDefinitiveUnpairCallback(callback: Callbacks['onDefinitiveUnpair']): void {
    this.callbacks.onDefinitiveUnpair = callback;
  }

  /** Followed by the close. */
  onConnectionError(callback: Callbacks['onError']): void {
    this.callbacks.onError = callback;
  }

  /** A connection has held that wasn't the first, or took more than one attempt. */
  onReconnectionSuccess(callback: Callbacks['onReconnectSuccess']): void {
    this.callbacks.onReconnectSuccess = callback;
  }

  /** A callback that fails must not keep the connection from recovering. */
  protected tell(name: string, call: () => unknown): void {
    void guarded(log.error, `Erro no callback ${name}`, call);
  }
}
