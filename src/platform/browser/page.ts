import { toHex } from '../../lib/toHex';
import type { GlobalErrors, KeepAwake } from '../application';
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

export function pageNetwork(device: DeviceChannel, { isWifiJoined }: DeviceFacts): Network {
  let seemsReachable = true;
  let isJoined = isWifiJoined;
  device.events.on('WIFI', (wifi) => {
    isJoined = wifi.isJoined;
  });
  device.events.on('INTERNET', ({ isReachable }) => {
    seemsReachable = isReachable;
  });
  const readNow = (): NetworkReading => {
    const isConnected = navigator.onLine && isJoined;
    const type = isConnected ? 'ethernet' : 'none';
    return { isConnected, isInternetReachable: isConnected && seemsReachable, type };
  };
  return {
    read: async () => readNow(),
    subscribe(listener) {
      const tell = () => listener(readNow());
      const leave = [
        onWindow(['online', 'offline'], tell),
        device.events.on('INTERNET', tell),
        device.events.on('WIFI', tell),
      ];
      return () => leave.forEach((each) => each());
    },
    isAirplaneModeEnabled: async () => false,
  };
}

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

/** The page's own light is the developer's: the simulated television says whether its would go out. */
export const pageKeepAwake = (device: DeviceChannel): KeepAwake => ({
  acquire: (tag) => device.call('keepAwake.acquire', tag),
  release: (tag) => device.call('keepAwake.release', tag),
});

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

function onWindow(events: readonly string[], listener: () => void): () => void {
  events.forEach((event) => window.addEventListener(event, listener));
  return () => events.forEach((event) => window.removeEventListener(event, listener));
}
