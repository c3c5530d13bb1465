import { toHex } from '../../lib/toHex';
import type { ApplicationState, GlobalErrors } from '../application';
import type { Digests, RandomSource } from '../crypto';
import type { Display } from '../hardware';
import type { Network, NetworkReading } from '../network';
import { openWebSocket } from '../openWebSocket';
import type { SocketOpener } from '../transport';
import type { Updater } from '../updater';
import { standInPath } from './addresses';
import type { DeviceChannel } from './DeviceChannel';
import type { DeviceFacts } from './protocol';

/** What the page itself can tell and do. */

export const pageNetwork: Network = {
  read: async () => readNetwork(),
  subscribe: (listener) => onWindow(['online', 'offline'], () => listener(readNetwork())),
};

export const pageApplicationState: ApplicationState = {
  get current() {
    return document.visibilityState === 'visible' ? 'active' : 'background';
  },
  subscribe(listener) {
    const tell = () => listener(pageApplicationState.current);
    document.addEventListener('visibilitychange', tell);
    return () => document.removeEventListener('visibilitychange', tell);
  },
};

export const pageGlobalErrors: GlobalErrors = {
  handleUncaught: (handler) =>
    window.addEventListener('error', ({ error }: ErrorEvent) => handler(error, true, () => undefined)),
  onUnhandledRejection(listener) {
    const tell = ({ reason }: PromiseRejectionEvent) => listener(reason);
    window.addEventListener('unhandledrejection', tell);
    return () => window.removeEventListener('unhandledrejection', tell);
  },
};

export const pageDisplay: Display = {
  size: () => ({ width: window.innerWidth, height: window.innerHeight }),
  subscribe: (listener) => onWindow(['resize'], () => listener(pageDisplay.size())),
};

export const pageRandom: RandomSource = {
  bytes: (count) => crypto.getRandomValues(new Uint8Array(count)),
};

export function pageDigests(channel: DeviceChannel): Digests {
  return {
    available: true,
    async hex(algorithm, text) {
      if (algorithm === 'MD5') return channel.call('md5', text);
      const digest = await crypto.subtle.digest(algorithm, new TextEncoder().encode(text));
      return toHex(new Uint8Array(digest));
    },
  };
}

/** The simulated television keeps the updates; the next one starts with the page. */
export function pageUpdater(
  device: DeviceChannel,
  { channel, runtimeVersion, update }: DeviceFacts,
): Updater {
  return {
    isEnabled: true,
    isEmbeddedLaunch: update === null,
    channel,
    runtimeVersion,
    updateId: update?.id ?? null,
    manifest: update,
    pending: { isAvailable: false, isPending: false },
    async check() {
      const manifest = await device.call('updater.check');
      return manifest ? { isAvailable: true, manifest } : { isAvailable: false };
    },
    fetch: () => device.call('updater.fetch'),
    reload: async () => location.reload(),
    subscribe: () => () => undefined,
  };
}

export const openPageSocket: SocketOpener = (address) => {
  const path = standInPath(address);
  return openWebSocket(path === null ? address : ownSocketAddress(path));
};

export function ownSocketAddress(path: string): string {
  return new URL(path, location.origin.replace(/^http/, 'ws')).href;
}

function readNetwork(): NetworkReading {
  const isConnected = navigator.onLine;
  return { isConnected, isInternetReachable: isConnected, type: isConnected ? 'ethernet' : 'none' };
}

function onWindow(events: readonly string[], listener: () => void): () => void {
  events.forEach((event) => window.addEventListener(event, listener));
  return () => events.forEach((event) => window.removeEventListener(event, listener));
}
