import { errorText } from '../../../lib/errorText';
import { utf8Size } from '../../../lib/utf8Size';
import { getLogger } from '../../logging/getLogger';
import { MAX_BACKUP_SIZE, MAX_BACKUPS } from '../persistenceConstants';
import { STORAGE_KEYS } from '../storedKeys';
import { isMigrationFlag } from '../secure/SecureStorageAdapter';
import { devicePlaces, type StoragePlaces } from '../storagePlaces';
import { StorageRoute } from '../StorageRoute';

export type BackupType = 'TV_DATA' | 'TV_COMPLETE_STATE' | 'TV_DATA_MANUAL' | 'TV_COMPLETE_STATE_MANUAL';

export interface BackupEntry {
  key: string;
  /** The time in the key. */
  timestamp: string;
  /** In characters. */
  size: number;
  type: string;
}

const PREFIX = STORAGE_KEYS.TV_BACKUP_PREFIX;

const log = getLogger('persistence-service');

/**
 * The texts that records had before they were overwritten, each under a key that names its type and time. They lie
 * in the persistent store, since a secure store can't list its keys. A failing backup never stops a save.
 */
export class PersistenceBackups {
  private readonly storage;
  private readonly route;
  private readonly measured = new Set<BackupType>();

  constructor(places: StoragePlaces = devicePlaces) {
    this.storage = places.storage;
    this.route = new StorageRoute(places);
  }

  /** Tells whether there is one now. */
  async createBackup(type: BackupType, text: string): Promise<boolean> {
    const size = utf8Size(text);
    if (size > MAX_BACKUP_SIZE) {
      log.warn('Backup muito grande detectado', { type, size, limit: MAX_BACKUP_SIZE });
      return false;
    }
    try {
      const key = await this.nextKey(type);
      await this.storage.set(key, text);
      await this.cleanupOldBackups(type);
      log.debug('Backup criado', { backup: key });
      return true;
    } catch (error) {
      log.error('Erro ao criar backup', { type, error: errorText(error) });
      return false;
    }
  }

  /** The newest backup of the type that reads as JSON. */
  async restoreFromBackup(type: BackupType): Promise<unknown> {
    try {
      for (const key of (await this.keys(type)).reverse()) {
        const text = await this.storage.get(key);
        if (!text) continue;
        try {
          const value: unknown = JSON.parse(text);
          log.info('Dados recuperados do backup', { backup: key });
          return value;
        } catch (error) {
          log.warn('Backup corrompido', { backup: key, error: errorText(error) });
        }
      }
      log.warn('Nenhum backup válido encontrado', { type });
    } catch (error) {
      log.error('Erro ao recuperar backup', { type, error: errorText(error) });
    }
    return null;
  }

  /** Saves what is stored now, on demand; gives the types that it saved. */
  async createManualBackup(): Promise<BackupType[]> {
    log.info('Criando backup manual');
    try {
      const texts = new Map<BackupType, string | null>([
        ['TV_DATA_MANUAL', await this.route.getStorageItem(STORAGE_KEYS.TV_DATA)],
        ['TV_COMPLETE_STATE_MANUAL', await this.storage.get(STORAGE_KEYS.TV_COMPLETE_STATE)],
      ]);
      const types: BackupType[] = [];
      for (const [type, text] of texts) {
        if (text && (await this.createBackup(type, text))) types.push(type);
      }
      log.info('Backup manual criado', { types });
      return types;
    } catch (error) {
      log.error('Erro ao criar backup manual', { error: errorText(error) });
      throw error;
    }
  }

  /** Newest first. */
  async listBackups(): Promise<BackupEntry[]> {
    try {
      const keys = await this.keys();
      const texts = await this.storage.getMany(keys);
      const entries = keys.flatMap((key) => {
        const text = texts.get(key);
        return text ? [entryOf(key, text)] : [];
      });
      return entries.sort((a, b) => (a.timestamp < b.timestamp ? 1 : -1));
    } catch (error) {
      log.error('Erro ao listar backups', { error: errorText(error) });
      return [];
    }
  }

  /** Removes all backups, also those that were listed earlier and have since left the persistent store. */
  async clearAllBackups(listed: readonly string[] = []): Promise<number> {
    log.info('Removendo todos os backups');
    try {
      const keys = [...new Set([...listed, ...(await this.keysUnder(PREFIX))])];
      if (keys.length > 0) await this.route.multiRemoveStorage(keys);
      log.info('Removidos backups', { count: keys.length });
      return keys.length;
    } catch (error) {
      log.error('Erro ao remover backups', { error: errorText(error) });
      throw error;
    }
  }

  /** Removes the backups whose type, or what follows the prefix, begins so. */
  async removeBackupsOf(types: readonly string[]): Promise<number> {
    const keys = await this.keysUnder(...types.map(prefixOf));
    if (keys.length > 0) await this.route.multiRemoveStorage(keys);
    return keys.length;
  }

  /** Of all backups, or of those of one type; in the order of their times within a type. */
  async keys(type?: BackupType): Promise<string[]> {
    const keys = await this.keysUnder(type ? prefixOf(type) : PREFIX);
    return keys.filter((key) => !isMigrationFlag(key)).sort();
  }

  /** The flags of the secure storage included. */
  private async keysUnder(...prefixes: readonly string[]): Promise<string[]> {
    const keys = await this.storage.keys();
    return keys.filter((key) => prefixes.some((prefix) => key.startsWith(prefix)));
  }

  /**
   * Dated later than all others: two saves within one millisecond must not share a backup, and those made while the
   * clock was ahead must go like any other.
   */
  private async nextKey(type: BackupType): Promise<string> {
    const times = (await this.keys(type)).map(timeOf);
    const time = Math.max(Date.now(), ...times.map((earlier) => earlier + 1));
    return prefixOf(type) + new Date(time).toISOString().replace(/[:.]/g, '-');
  }

  private async cleanupOldBackups(type: BackupType): Promise<void> {
    try {
      const keys = await this.keys(type);
      const surplus = keys.slice(0, -MAX_BACKUPS);
      if (surplus.length > 0) {
        await this.storage.removeMany(surplus);
        log.debug('Backups removidos por quantidade', { removed: surplus.length, remaining: MAX_BACKUPS });
      }
      await this.removeLargeBackups(type, keys.slice(-MAX_BACKUPS));
    } catch (error) {
      log.error('Erro ao limpar backups', { type, error: errorText(error) });
    }
  }

  /** Only an earlier version has left any, so that looking once is enough. */
  private async removeLargeBackups(type: BackupType, keys: readonly string[]): Promise<void> {
    if (this.measured.has(type)) return;
    const texts = await this.storage.getMany(keys);
    const large = keys.filter((key) => utf8Size(texts.get(key) ?? '') > MAX_BACKUP_SIZE);
    if (large.length > 0) {
      await this.storage.removeMany(large);
      log.warn('Backups removidos por tamanho', { removed: large.length, limit: MAX_BACKUP_SIZE });
    }
    this.measured.add(type);
  }
}

const prefixOf = (type: string) => `${PREFIX}${type}_`;

/** 0 for a key that names no time. */
function timeOf(key: string): number {
  const [, hour, minute, second, ms] = /_(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)-(\d{3}Z)$/.exec(key) ?? [];
  return Date.parse(`${hour}:${minute}:${second}.${ms}`) || 0;
}

function entryOf(key: string, text: string): BackupEntry {
  const end = key.lastIndexOf('_');
  return {
    key,
    timestamp: key.slice(end + 1),
    size: text.length,
    type: key.slice(PREFIX.length, end),
  };
}
