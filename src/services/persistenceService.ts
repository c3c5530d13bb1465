/** Stores, reads and clears what makes a screen itself: its login, its playlist and its price table. */
import type { TVConfigMode } from '../constants/configModes';
import { allDone } from '../lib/allDone';
import { errorText } from '../lib/errorText';
import { guarded } from '../lib/guarded';
import { InTurn } from '../lib/InTurn';
import { SingleFlight } from '../lib/SingleFlight';
import { getLogger } from './logging/getLogger';
import { AuthStore, type AuthReading } from './persistence/auth/AuthStore';
import {
  getChecksumCompatibilityInfo,
  type ChecksumCompatibilityInfo,
} from './persistence/backups/checksumCompatibility';
import { runDiagnostics, type PersistenceDiagnostics } from './persistence/backups/diagnostics';
import {
  PersistenceBackups,
  type BackupEntry,
  type BackupType,
} from './persistence/backups/PersistenceBackups';
import { isOfAccount, STORAGE_KEYS } from './persistence/storedKeys';
import { CompleteStateStore } from './persistence/playlist/CompleteStateStore';
import type { PlaylistPosition } from './persistence/playlist/PlaylistPositionStore';
import { PriceTableStore, type StoredPriceTable } from './persistence/playlist/PriceTableStore';
import type { AuthRecord, CompleteStateRecord, MediaStateRecord } from './persistence/records';
import { devicePlaces, type StoragePlaces } from './persistence/storagePlaces';
import { StorageRoute } from './persistence/StorageRoute';
import { clearScreenLock } from './deviceControl/screenLockPersistence';

export type { AuthReading } from './persistence/auth/AuthStore';
export type * from './persistence/records';

const log = getLogger('persistence-service');

/**
 * Operations take turns in the order of their calls. So a read never sees half a change, the last playlist is the one
 * that stays, and nothing that was read before a removal is written after it.
 */
export class PersistenceService {
  private readonly route: StorageRoute;
  private readonly backups: PersistenceBackups;
  private readonly auth: AuthStore;
  private readonly completeState: CompleteStateStore;
  private readonly priceTable: PriceTableStore;
  private readonly turns = new InTurn();
  private readonly authReading = new SingleFlight<AuthReading>();
  /** As it was last read: the playlist asks for it often, and reading it means asking three stores. */
  private login: AuthRecord | null = null;

  constructor(private readonly places: StoragePlaces = devicePlaces) {
    this.route = new StorageRoute(places);
    this.backups = new PersistenceBackups(places);
    this.auth = new AuthStore(places, this.backups);
    this.completeState = new CompleteStateStore(places, this.backups, async () => {
      this.login ??= recordOf(await this.auth.read());
      return this.login;
    });
    this.priceTable = new PriceTableStore(places.storage, places.files);
  }

  /** Rejects when the record isn't valid, or when no place took it. */
  saveAuthData(record: AuthRecord): Promise<void> {
    return this.change(async () => {
      await this.auth.save(record);
      await guarded(log.warn, 'Falha ao remover dados da conta anterior', () =>
        this.completeState.removeUnlessOf(record.userId),
      );
    });
  }

  async getAuthToken(): Promise<string | null> {
    const token = await guarded(log.error, 'Erro ao recuperar token de autenticação', () =>
      this.route.getStorageItem(STORAGE_KEYS.TV_AUTH_TOKEN),
    );
    return token ?? null;
  }

  /** The login, expired or not: the token lifecycle renews it. Never rejects. */
  async getAuthData(): Promise<AuthRecord | null> {
    return recordOf(await this.readAuthData());
  }

  /** For those who must not take a storage that can't be read for an empty one. Never rejects. */
  readAuthData(): Promise<AuthReading> {
    return this.authReading.run(() =>
      this.turns.run(async () => {
        const reading = await this.auth.read();
        this.login = recordOf(reading);
        return reading;
      }),
    );
  }

  async hasValidAuthData(): Promise<boolean> {
    return Boolean((await this.getAuthData())?.token);
  }

  /**
   * Replaces the login by what `change` makes of it, with nothing in between: for those who must not write back what
   * has been removed meanwhile. Null leaves it as it is. Tells whether there was a change.
   */
  updateAuthData(change: (stored: AuthReading) => AuthRecord | null): Promise<boolean> {
    return this.change(async () => {
      const record = change(await this.auth.read());
      if (record) await this.auth.save(record);
      return record !== null;
    });
  }

  async updateToken(token: string): Promise<void> {
    try {
      await this.updateAuthData((stored) => {
        const record = recordOf(stored);
        if (!record) throw new Error('Nenhum dado de autenticação encontrado para atualizar');
        return { ...record, token, authenticatedAt: new Date().toISOString() };
      });
    } catch (error) {
      log.error('Erro ao atualizar token', { error: errorText(error) });
      throw error;
    }
  }

  /** Unpairing: the playlist and the price table stay. */
  clearAuthData(): Promise<void> {
    return this.change(async () => {
      log.info('Removendo dados de autenticação salvos');
      try {
        await this.removeBackups('Removidos backups de auth', 'Erro ao remover backups de auth', [
          'TV_DATA',
          'TV_AUTH_TOKEN',
        ]);
        await allDone([this.auth.remove(), clearScreenLock()]);
        log.info('Dados de autenticação removidos com sucesso');
      } catch (error) {
        log.error('Erro ao remover dados de autenticação', { error: errorText(error) });
        throw error;
      }
    });
  }

  /** Factory reset: everything but the screen's identity. */
  clearAllData(): Promise<void> {
    return this.change(async () => {
      log.info('Limpando todos os dados do app');
      await this.priceTable.forget();
      try {
        const keys = (await this.places.storage.keys()).filter(isOfAccount);
        this.completeState.forget();
        await this.places.storage.removeMany(keys);
        log.info('Dados removidos', { removed: keys });
        const backups = keys.filter((key) => key.startsWith(STORAGE_KEYS.TV_BACKUP_PREFIX));
        await allDone([
          this.auth.remove(),
          guarded(log.warn, 'Falha ao limpar backups', () => this.backups.clearAllBackups(backups)),
        ]);
        log.info('Chaves sensíveis do SecureStorage removidas');
      } catch (error) {
        log.error('Erro ao limpar todos os dados', { error: errorText(error) });
        throw error;
      }
    });
  }

  /** Rejects when one of them isn't valid, or can't be stored. */
  saveCompleteState(auth: AuthRecord, mediaState: MediaStateRecord): Promise<void> {
    return this.change(async () => {
      await this.completeState.save(auth, mediaState);
      await this.auth.save(auth);
    });
  }

  /** The playlist with the login it was stored with, or the login alone. Never rejects. */
  getCompleteState(): Promise<CompleteStateRecord | null> {
    return this.turns.run(() => this.completeState.read());
  }

  /** Called at every change of the playlist. */
  updateMediaState(mediaState: MediaStateRecord): Promise<void> {
    return this.turns.run(() => this.completeState.updateMediaState(mediaState));
  }

  /** Called at every change of the current item. */
  savePlaylistPosition(position: PlaylistPosition): Promise<void> {
    return this.turns.run(() => this.completeState.savePosition(position));
  }

  /** Where the screen was in its playlist. Never rejects. */
  getPlaylistPosition(): Promise<PlaylistPosition | null> {
    return this.turns.run(() => this.completeState.readPosition());
  }

  /** The login and the playlist. */
  clearCompleteState(): Promise<void> {
    return this.change(() => this.removeState());
  }

  async hasValidCompleteState(): Promise<boolean> {
    return Boolean((await this.getCompleteState())?.token);
  }

  savePriceTableData(configMode: TVConfigMode, priceTable: unknown, version: string | null): Promise<void> {
    return this.priceTable.save(configMode, priceTable, version);
  }

  /** The price table stays as it is stored. */
  saveConfigMode(configMode: TVConfigMode, tvId: string): Promise<void> {
    return this.priceTable.saveMode(configMode, tvId);
  }

  /** What this screen is to show, for a start that has missed it; null when no place tells it. Never rejects. */
  findLostConfigMode(tvId: string): Promise<TVConfigMode | null> {
    return this.priceTable.findLostMode(tvId);
  }

  /** Answers when the disk does, which a start must not wait for. Never rejects. */
  loadPriceTableData(): Promise<StoredPriceTable | null> {
    return this.priceTable.load();
  }

  /** Undefined when the disk fails. Never rejects. */
  loadPriceTableDataNow(): Promise<StoredPriceTable | null | undefined> {
    return this.priceTable.loadNow();
  }

  runDiagnostics(): Promise<PersistenceDiagnostics> {
    return runDiagnostics({
      backups: this.backups,
      getAuthToken: () => this.getAuthToken(),
      getAuthData: () => this.getAuthData(),
      getCompleteState: () => this.getCompleteState(),
    });
  }

  createManualBackup(): Promise<BackupType[]> {
    return this.turns.run(() => this.backups.createManualBackup());
  }

  listBackups(): Promise<BackupEntry[]> {
    return this.backups.listBackups();
  }

  clearAllBackups(): Promise<number> {
    return this.turns.run(() => this.backups.clearAllBackups());
  }

  getChecksumCompatibilityInfo(): Promise<ChecksumCompatibilityInfo> {
    return getChecksumCompatibilityInfo(this.places.storage, this.backups);
  }

  private async removeState(): Promise<void> {
    log.info('Removendo estado completo');
    try {
      await this.removeBackups('Removidos backups do estado completo', 'Erro ao remover backups', [
        'TV_DATA',
        'TV_AUTH_TOKEN',
        'TV_COMPLETE_STATE',
      ]);
      await allDone([this.auth.remove(), this.completeState.remove()]);
      log.info('Estado completo removido com sucesso');
    } catch (error) {
      log.error('Erro ao remover estado completo', { error: errorText(error) });
      throw error;
    }
  }

  /** Whoever asks for the login from now on must see this change. */
  private change<T>(operation: () => Promise<T>): Promise<T> {
    this.authReading.forget();
    return this.turns.run(() => {
      this.login = null;
      return operation();
    });
  }

  /** Comes before the removal of the records, so that no backup is left when the power goes in between. */
  private async removeBackups(done: string, failed: string, types: readonly string[]): Promise<void> {
    await guarded(log.warn, failed, async () => {
      const count = await this.backups.removeBackupsOf(types);
      if (count > 0) log.info(done, { count });
    });
  }
}

const recordOf = (reading: AuthReading) => (reading.kind === 'found' ? reading.record : null);

export const persistenceService = new PersistenceService();
