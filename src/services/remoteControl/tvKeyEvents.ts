/** The package's key service, which sees each key before the television does, and can keep it from the television. */
import { errorText } from '../../lib/errorText';
import { device, type KeyEvent, type TVKeyEventModule } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { keyStack } from './KeyStack';

export type TVKeyEvent = KeyEvent;

export interface KeyEventOptions {
  onKeyEvent?: ((event: TVKeyEvent) => void) | undefined;
  onlyKeyDown?: boolean;
  /** Only these keys; all of them when empty. */
  filterKeys?: readonly string[] | undefined;
}

const log = getLogger('use-tv-key-events');

export const keyService = (): TVKeyEventModule | null => device.nativeServices.find('TVKeyEventModule');

export const isKeyServiceAvailable = (): boolean => keyService() !== null;

/** Reads the handler and the filter at each event. Returns the way to stop. */
export function listenToKeyEvents(options: KeyEventOptions): () => void {
  if (!isKeyServiceAvailable()) {
    log.warn('TVKeyEventModule not available on this platform');
    return () => undefined;
  }
  const leave = device.nativeServices.on('onTVKeyEvent', (event) => {
    const { onlyKeyDown = true, filterKeys = [], onKeyEvent } = options;
    if (onlyKeyDown && event.action !== 'down') return;
    if (filterKeys.length > 0 && !filterKeys.includes(event.keyName)) return;
    if (!keyStack.hidesKeys) log.debug('Key event received', { ...event });
    onKeyEvent?.(event);
  });
  log.info('TVKeyEvent listener registered');
  return () => {
    leave();
    log.info('TVKeyEvent listener removed');
  };
}

type Change = (service: TVKeyEventModule) => Promise<void>;

export const keyBlocking = {
  enableBlocking: () =>
    change((service) => service.enableBlocking(), 'Key blocking enabled', 'Failed to enable blocking'),
  disableBlocking: () =>
    change((service) => service.disableBlocking(), 'Key blocking disabled', 'Failed to disable blocking'),
  isBlockingEnabled: () =>
    ask((service) => service.isBlockingEnabled(), false, 'Failed to check blocking status'),
  blockKey: (key: string) =>
    change((service) => service.blockKey(String(key)), 'Key blocked', 'Failed to block key', { key }),
  unblockKey: (key: string) =>
    change((service) => service.unblockKey(String(key)), 'Key unblocked', 'Failed to unblock key', { key }),
  blockSystemSettings: () =>
    change(
      (service) => service.blockSystemSettings(),
      'System settings blocked',
      'Failed to block system settings',
    ),
  unblockSystemSettings: () =>
    change(
      (service) => service.unblockSystemSettings(),
      'System settings unblocked',
      'Failed to unblock system settings',
    ),
  clearBlockedKeys: () =>
    change(
      (service) => service.clearBlockedKeys(),
      'All blocked keys cleared',
      'Failed to clear blocked keys',
    ),
  getBlockedKeys: () => ask((service) => service.getBlockedKeys(), [], 'Failed to get blocked keys'),
  getKnownKeys: () => ask((service) => service.getKnownKeys(), [], 'Failed to get known keys'),
};

function change(run: Change, doneText: string, failureText: string, details?: object): Promise<boolean> {
  const carryOut = async (service: TVKeyEventModule) => {
    await run(service);
    log.info(doneText, details);
    return true;
  };
  return ask(carryOut, false, failureText, details);
}

/** The fallback when the service is missing or fails. */
async function ask<T>(
  question: (service: TVKeyEventModule) => Promise<T>,
  fallback: T,
  failureText: string,
  details?: object,
): Promise<T> {
  const service = keyService();
  if (!service) return fallback;
  try {
    return await question(service);
  } catch (error) {
    log.error(failureText, { ...details, error: errorText(error) });
    return fallback;
  }
}
