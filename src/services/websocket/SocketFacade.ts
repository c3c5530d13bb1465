import { guarded } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import type { PairingCodeManager, PairingCodeState } from './PairingCodeManager';
import type { ReauthManager } from './ReauthManager';
import type { IncomingMessage, SocketAuthInfo, TVOperationalSnapshot } from './socketTypes';

const log = getLogger('web-socket');

/** What the socket's owner is told, and what it is asked. Those that give `unknown` may be asynchronous. */
interface SocketCallbacks {
  onMessage: (message: IncomingMessage) => void;
  onOpen: () => unknown;
  onClose: () => unknown;
  onDefinitiveUnpair: (reason: string) => void;
  onError: (error: unknown) => unknown;
  onAuthenticationCheck: () => boolean;
  onAuthInfoProvider: () => SocketAuthInfo;
  onReconnectSuccess: () => unknown;
  onAuthExhausted: (reason: string) => unknown;
  onCodeRegenerated: (code: string) => unknown;
  onTVStateProvider: () => TVOperationalSnapshot;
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

  onConnectionOpen(callback: SocketCallbacks['onOpen']): void {
    this.callbacks.onOpen = callback;
  }

  onConnectionClose(callback: SocketCallbacks['onClose']): void {
    this.callbacks.onClose = callback;
  }

  onDefinitiveUnpairCallback(callback: SocketCallbacks['onDefinitiveUnpair']): void {
    this.callbacks.onDefinitiveUnpair = callback;
  }

  onHardwareRejection4001Callback(callback: SocketCallbacks['onDefinitiveUnpair']): void {
    this.callbacks.onDefinitiveUnpair = callback;
  }

  onConnectionError(callback: SocketCallbacks['onError']): void {
    this.callbacks.onError = callback;
  }

  onAuthenticationCheckRequired(callback: SocketCallbacks['onAuthenticationCheck']): void {
    this.callbacks.onAuthenticationCheck = callback;
  }

  onAuthInfoRequested(callback: SocketCallbacks['onAuthInfoProvider']): void {
    this.callbacks.onAuthInfoProvider = callback;
  }

  onReconnectionSuccess(callback: SocketCallbacks['onReconnectSuccess']): void {
    this.callbacks.onReconnectSuccess = callback;
  }

  onAuthenticationExhaustedCallback(callback: SocketCallbacks['onAuthExhausted']): void {
    this.callbacks.onAuthExhausted = callback;
  }

  onCodeRegeneratedCallback(callback: SocketCallbacks['onCodeRegenerated']): void {
    this.callbacks.onCodeRegenerated = callback;
  }

  onTVStateRequested(callback: SocketCallbacks['onTVStateProvider']): void {
    this.callbacks.onTVStateProvider = callback;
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

  requestReauthenticate(reason: string): void {
    this.reauth.requestReauthenticate(reason);
  }

  clearReauthState(): void {
    this.reauth.clear();
  }

  getReauthState(): { attempts: number; isActive: boolean } {
    return this.reauth.getState();
  }

  /** A callback that fails must not keep the connection from recovering. */
  protected tell(name: string, call: () => unknown): void {
    void guarded(log.error, `Erro no callback ${name}`, call);
  }
}
