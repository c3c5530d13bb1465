import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { InTurn } from '../../../lib/InTurn';
import { uptimeMs } from '../../../lib/Stopwatch';
import { utf8Size } from '../../../lib/utf8Size';
import { device, type Device, type KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { PendingDeletes } from '../PendingDeletes';
import { MarkedSecureStore } from './MarkedSecureStore';
import { SecureStoreAvailability } from './SecureStoreAvailability';

/** The most bytes that the secure stores of all devices take. */
export const MAX_SECURE_STORE_SIZE = 2048;

const log = getLogger('secure-storage');

const migrationFlagOf = (key: string) => `${key}:migrated`;
export const isMigrationFlag = (key: string) => key.endsWith(':migrated');

/** A value as far as it could be found: when `isCertain` is false, a copy out of reach may say otherwise. */
interface Finding {
  value: string | null;
  isCertain: boolean;
}

/** What is known of a place after a removal. */
type Remainder = 'none' | 'data' | 'unknown';

/**
 * Keeps a value in the device's secure store when that works, and under the same key of the persistent store when
 * it doesn't. A secure copy that couldn't be replaced or deleted is remembered as dead and never read again.
 */
export class SecureStorageAdapter {
  private static instance: SecureStorageAdapter | null = null;

  static getInstance(): SecureStorageAdapter {
    this.instance ??= new SecureStorageAdapter();
    return this.instance;
  }

  private readonly storage: KeyValueStore;
  private readonly secureStore: MarkedSecureStore;
  private readonly availability: SecureStoreAvailability;
  private readonly deadCopies: PendingDeletes;
  /** One key's operations wait for each other, so that a late copy never undoes a removal. */
  private readonly turns = new Map<string, InTurn>();

  constructor({ storage, secureStorage }: Pick<Device, 'storage' | 'secureStorage'> = device) {
    this.storage = storage;
    this.secureStore = new MarkedSecureStore(secureStorage, storage, log);
    this.availability = new SecureStoreAvailability(this.secureStore, log);
    this.deadCopies = new PendingDeletes(storage);
  }

  /** The device's key store doesn't answer, and most of the device may hang with it. Returns the way to leave. */
  onLoss(listener: () => void): () => void {
    return this.secureStore.loss.add(listener);
  }

  isSecureStoreAvailable(): Promise<boolean> {
    return this.availability.isSecureStoreAvailable();
  }

  async getStorageType(): Promise<'secure' | 'async'> {
    return (await this.isSecureStoreAvailable()) ? 'secure' : 'async';
  }

  setItem(key: string, value: string): Promise<void> {
    return this.inTurn(key, async () => {
      const startedAt = uptimeMs();
      if (await this.writeSecureCopy(key, value)) {
        logOperation('setItem', key, 'secure', startedAt);
        return;
      }
      try {
        await this.storage.set(key, value);
        await this.outdateSecureCopy(key);
      } catch (error) {
        log.error('Erro ao salvar item', { item: redactKey(key), error: errorText(error) });
        throw error;
      }
      logOperation('setItem', key, 'async', startedAt);
    });
  }

  async getItem(key: string): Promise<string | null> {
    try {
      return (await this.find(key)).value;
    } catch (error) {
      log.error('Erro ao recuperar item', { item: redactKey(key), error: errorText(error) });
      return null;
    }
  }

  /** Like `getItem`, but rejects when there may be a value that can't be read now. */
  async readItem(key: string): Promise<string | null> {
    const { value, isCertain } = await this.find(key);
    if (!isCertain) throw new Error('secure store out of reach');
    return value;
  }

  /** Rejects when the value is still there afterwards. */
  removeItem(key: string): Promise<void> {
    return this.inTurn(key, async () => {
      try {
        await this.removeEverywhere(key);
        log.debug('Item removido completamente', { item: redactKey(key) });
      } catch (error) {
        log.error('Erro ao remover item', { item: redactKey(key), error: errorText(error) });
        throw error;
      }
    });
  }

  /** For values that nobody reads unless the persistent store lists their keys. Never rejects. */
  async multiRemove(keys: readonly string[]): Promise<void> {
    const isAvailable = await this.isSecureStoreAvailable();
    const outcomes = await Promise.allSettled([
      this.storage.removeMany([...keys, ...keys.map(migrationFlagOf)]),
      ...(isAvailable ? keys.map((key) => this.secureStore.delete(key)) : []),
    ]);
    const failures = outcomes.filter(({ status }) => status === 'rejected').length;
    if (failures > 0) log.warn('Falhas ao remover múltiplos itens', { failures });
    else log.debug('Múltiplos itens removidos', { count: keys.length });
  }

  private inTurn<T>(key: string, operation: () => Promise<T>): Promise<T> {
    let turns = this.turns.get(key);
    if (!turns) this.turns.set(key, (turns = new InTurn()));
    return turns.run(operation);
  }

  private async writeSecureCopy(key: string, value: string): Promise<boolean> {
    if (!(await this.isSecureStoreAvailable()) || !canUseSecureStore(value)) return false;
    try {
      await this.putSecureCopy(key, value);
      this.availability.recordSecureStoreSuccess();
      return true;
    } catch (error) {
      this.availability.recordSecureStoreFailure(error);
      return false;
    }
  }

  private async putSecureCopy(key: string, value: string): Promise<void> {
    await this.secureStore.set(key, value);
    if (await this.deadCopies.has(key)) await this.deadCopies.settle(key);
  }

  /** The persistent store now holds the newer value, which an older secure copy would hide. */
  private async outdateSecureCopy(key: string): Promise<void> {
    if (await this.isSecureStoreAvailable()) {
      try {
        await this.secureStore.delete(key);
        return;
      } catch (error) {
        this.availability.recordSecureStoreFailure(error);
      }
    }
    if (!(await this.deadCopies.has(key))) await this.deadCopies.add(key);
  }

  private find(key: string): Promise<Finding> {
    return this.inTurn(key, async () => {
      const startedAt = uptimeMs();
      const secure = await this.findSecureCopy(key);
      if (secure.value !== null) {
        logOperation('getItem', key, 'secure', startedAt);
        return secure;
      }
      const value = await this.storage.get(key);
      if (value === null) return secure;
      await this.migrateToSecureStore(key, value);
      logOperation('getItem', key, 'async', startedAt, true);
      return { value, isCertain: true };
    });
  }

  private async findSecureCopy(key: string): Promise<Finding> {
    if (await this.isSecureStoreAvailable()) {
      try {
        const [value, isDead] = await Promise.all([this.secureStore.get(key), this.deadCopies.has(key)]);
        if (isDead) {
          await this.secureStore.delete(key);
          await this.deadCopies.settle(key);
        }
        this.availability.recordSecureStoreSuccess();
        return { value: isDead ? null : value, isCertain: true };
      } catch (error) {
        this.availability.recordSecureStoreFailure(error);
      }
    }
    return { value: null, isCertain: !this.availability.isCoolingDown || (await this.deadCopies.has(key)) };
  }

  /** Copies a value of older versions, once. The plain one stays for those who read it directly. */
  private async migrateToSecureStore(key: string, value: string): Promise<void> {
    if (utf8Size(value) > MAX_SECURE_STORE_SIZE || !(await this.isSecureStoreAvailable())) return;
    const flag = migrationFlagOf(key);
    try {
      if ((await this.storage.get(flag)) !== null) return;
      await this.storage.set(flag, 'in_progress');
      await this.putSecureCopy(key, value);
      await this.storage.set(flag, 'true');
      log.debug('Migração atômica realizada com sucesso', { item: redactKey(key) });
    } catch (error) {
      await guarded(log.warn, 'Erro durante rollback de migração', () => this.rollBackMigration(flag));
      log.warn('Falha na migração (não crítico)', { item: redactKey(key), error: errorText(error) });
    }
  }

  private async rollBackMigration(flag: string): Promise<void> {
    if ((await this.storage.get(flag)) !== 'in_progress') return;
    await this.storage.remove(flag);
    log.debug('Rollback de migração executado (flag removida)');
  }

  private async removeEverywhere(key: string): Promise<void> {
    const flag = migrationFlagOf(key);
    // Comes first: a copy that can't be deleted now must not be found when the secure store is back.
    const isListed = await guarded(log.warn, 'Falha ao registrar remoção pendente', async () => {
      await this.deadCopies.add(key);
      return true;
    });
    const isAvailable = await this.isSecureStoreAvailable();
    const [persistentStorage, migrationFlag, secureStore] = await Promise.all([
      removeAndLook(
        () => this.storage.remove(key),
        () => this.storage.get(key),
      ),
      removeAndLook(
        () => this.storage.remove(flag),
        () => this.storage.get(flag),
      ),
      isAvailable
        ? removeAndLook(
            () => this.secureStore.delete(key),
            () => this.secureStore.get(key),
          )
        : 'unknown',
    ]);
    if (isListed && secureStore === 'none') await this.deadCopies.settle(key);

    const places = [
      persistentStorage !== 'none' && 'persistentStorage',
      migrationFlag !== 'none' && 'migrationFlag',
      (secureStore === 'data' || (secureStore === 'unknown' && !isListed)) && 'secureStore',
    ].filter((place) => place !== false);
    if (places.length === 0) return;
    log.error('Remoção incompleta: dados residuais detectados', { item: redactKey(key), places });
    throw new Error(
      `Remoção incompleta para chave ${redactKey(key)}: dados ainda presentes em ${places.join(', ')}`,
    );
  }
}

async function removeAndLook(
  remove: () => Promise<void>,
  look: () => Promise<string | null>,
): Promise<Remainder> {
  const removed = await guarded(log.warn, 'Falha ao remover item de alguns storages', async () => {
    await remove();
    return true;
  });
  try {
    return (await look()) === null ? 'none' : 'data';
  } catch {
    // The removal's own word has to do; if it failed, the line above says why.
    return removed ? 'none' : 'unknown';
  }
}

function canUseSecureStore(value: string): boolean {
  const size = utf8Size(value);
  if (size <= MAX_SECURE_STORE_SIZE) return true;
  log.warn('Valor muito grande para SecureStore', {
    size,
    limit: MAX_SECURE_STORE_SIZE,
    willUseFallback: true,
  });
  return false;
}

function logOperation(
  operation: 'getItem' | 'setItem',
  key: string,
  store: 'secure' | 'async',
  startedAt: number,
  migrated = false,
): void {
  log.debug(`Operação ${operation} concluída`, {
    item: redactKey(key),
    store,
    durationMs: Math.round(uptimeMs() - startedAt),
    migrated,
  });
}

function redactKey(key: string): string {
  return key.length > 20 ? `${key.slice(0, 20)}...` : key;
}
