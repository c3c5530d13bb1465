import { errorText } from '../../lib/errorText';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { DEVICE_KEYS } from './storedKeys';

const PREFIX = DEVICE_KEYS.PENDING_DELETE_PREFIX;

const log = getLogger('persistence-service');

/**
 * Names of what was deleted while a copy may live on in a place that couldn't be reached. Such a copy counts as
 * gone, whoever finds it, and is deleted at the first chance; so nothing that was deleted ever comes back.
 */
export class PendingDeletes {
  constructor(private readonly storage: KeyValueStore = device.storage) {}

  /** Assumes that nothing is pending when it can't tell: one dead store must not take the good copies with it. */
  async has(name: string): Promise<boolean> {
    try {
      return (await this.storage.get(PREFIX + name)) !== null;
    } catch (error) {
      log.warn('Falha ao ler remoções pendentes', { error: errorText(error) });
      return false;
    }
  }

  async add(name: string): Promise<void> {
    await this.storage.set(PREFIX + name, 'true');
  }

  async settle(name: string): Promise<void> {
    await this.storage.remove(PREFIX + name);
  }
}
