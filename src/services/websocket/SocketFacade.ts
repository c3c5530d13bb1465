import { guarded } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import type { PairingCodeManager, PairingCodeState } from './PairingCodeManager';
import type { ReauthManager } from './ReauthManager';
import type { IncomingMessage } from './socketTypes';

const log = getLogger('web-socket');

/** What the socket's owner is told. Those that give `unknown` may be asynchronous. */
interface SocketCallbacks {
  onMessage: (message: IncomingMessage) => void;
  onOpen: () => unknown;
  onClose: () => unknown;
  onDefinitiveUnpair: (reason: string) => void;
  onError: (error: unknown) => unknown;
  onReconnectSuccess: () => unknown;
  onCodeRegenerated: (code: string) => unknown;
}

/**
 * The side of the socket service that only connects others: its owner's callbacks, one of each kind, and the
 * operations of the managers that live on the socket.
 */
export abstract class SocketFacade {
  protected readonly callbacks: Partial<SocketCallbacks> = {};
  protected abstract readonly pairing: PairingCodeManager;
  protected abstract readonly reauth: ReauthManager;

  onMessageReceived(callback: SocketCallbacks['onMessage']): void {
    this.callbacks.onMessage = callback;
  }

  /** The socket has opened, and may still turn out to be of no use. */
  onConnectionOpen(callback: SocketCallbacks['onOpen']): void {
    this.callbacks.onOpen = callback;
  }

  /** Told once for every attempt that has come to its end; by `disconnect` before it returns. */
  onConnectionClose(callback: SocketCallbacks['onClose']): void {
    this.callbacks.onClose = callback;
  }

  onDefinitiveUnpairCallback(callback: SocketCallbacks['onDefinitiveUnpair']): void {
    this.callbacks.onDefinitiveUnpair = callback;
  }

  /** Followed by the close. */
  onConnectionError(callback: SocketCallbacks['onError']): void {
    this.callbacks.onError = callback;
  }

  /** A connection has held that wasn't the first, or took more than one attempt. */
  onReconnectionSuccess(callback: SocketCallbacks['onReconnectSuccess']): void {
    this.callbacks.onReconnectSuccess = callback;
  }

  onCodeRegeneratedCallback(callback: SocketCallbacks['onCodeRegenerated']): void {
    this.callbacks.onCodeRegenerated = callback;
  }

  ensurePairingCodeGeneration(): Promise<string> {
    return this.pairing.ensurePairingCodeGeneration();
  }

  getPairingCodeState(): PairingCodeState {
    return this.pairing.getPairingCodeState();
  }

  handlePairingCodeReceived(code: string): void {
    this.pairing.handlePairingCodeReceived(code);
  }

  invalidatePairingCode(): void {
    this.pairing.invalidatePairingCode();
  }

  markPairingCodeAsUsed(): void {
    this.pairing.markPairingCodeAsUsed();
  }

  isGeneratingPairingCode(): boolean {
    return this.pairing.isGeneratingPairingCode();
  }

  resetAutoGeneration(): void {
    this.pairing.resetAutoGeneration();
  }

  stopCodeRefresh(): void {
    this.pairing.stopCodeRefresh();
  }

  forceNewPairingCodeGeneration(): Promise<string> {
    return this.pairing.forceNewPairingCodeGeneration();
  }

  getCurrentPairingCode(): string | null {
    return this.pairing.getCurrentPairingCode();
  }

  /** True once "authenticate" has gone out: only then does the server take reports. The tag is for the log. */
  sendAuthenticateFrame(tag: string): Promise<boolean> {
    return this.reauth.sendAuthenticateFrame(tag);
  }

  /** The same for a server that asks for it, with pauses. */
  requestReauthenticate(reason: string): Promise<boolean> {
    return this.reauth.requestReauthenticate(reason);
  }

  /** A callback that fails must not keep the connection from recovering. */
  protected tell(name: string, call: () => unknown): void {
    void guarded(log.error, `Erro no callback ${name}`, call);
  }
}
