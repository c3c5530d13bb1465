import { allDone } from '../../../lib/allDone';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../logging/getLogger';
import type { PersistenceBackups } from '../backups/PersistenceBackups';
import { wrapWithIntegrity } from '../integrityWrapper';
import { PendingDeletes } from '../PendingDeletes';
import { STORAGE_KEYS } from '../storedKeys';
import type { AuthRecord } from '../records';
import { validateAuthData } from '../recordValidation';
import type { StoragePlaces } from '../storagePlaces';
import { StorageRoute } from '../StorageRoute';
import { createTripleRedundantStore, type TripleRedundantStore } from '../tripleRedundantStore';
import { assumeExpiry, reportExpiry } from './authExpiry';
import { AuthRecovery } from './AuthRecovery';
import { FsAuthBackup } from './FsAuthBackup';
import { labelOf, newestEnvelope } from './newestEnvelope';

/** "unreadable": a place that may hold the login can't be read now, which is no reason to think it gone. */
export type AuthReading = { kind: 'found'; record: AuthRecord } | { kind: 'empty' } | { kind: 'unreadable' };

/** The name under which an unfinished removal of the login is remembered. */
const LOGIN = 'auth_record';

const log = getLogger('persistence-service');

/** The screen's login, in every place that keeps it. Its owner runs its operations one at a time. */
export class AuthStore {
  private readonly route: StorageRoute;
  private readonly bundle: TripleRedundantStore;
  private readonly fileBackup: FsAuthBackup;
  private readonly recovery: AuthRecovery;
  private readonly removals: PendingDeletes;
  /** Where no place can take the note of it, it holds for as long as the player runs. */
  private isRemovalOpen = false;

  constructor(
    places: StoragePlaces,
    private readonly backups: PersistenceBackups,
  ) {
    this.route = new StorageRoute(places);
    this.bundle = createTripleRedundantStore(
      {
        name: 'authBundleStore',
        storageKey: STORAGE_KEYS.TV_DATA,
        fileName: 'quenvaris-auth-bundle.json',
        validate: (text) => text.trim().startsWith('{') && text.trim().length > 2,
        resolveConflict: newestEnvelope,
      },
      places,
    );
    this.fileBackup = new FsAuthBackup(places.files);
    this.recovery = new AuthRecovery(backups, this.fileBackup);
    this.removals = new PendingDeletes(places.storage);
  }

  save = async (record: AuthRecord): Promise<void> => {
    log.debug('Salvando dados de autenticação da TV', summaryOf(record));
    try {
      const { isValid, errors, warnings } = validateAuthData(record);
      if (!isValid) {
        log.error('Dados de autenticação inválidos', { errors });
        throw new Error(`Dados inválidos: ${errors.join(', ')}`);
      }
      if (warnings.length > 0) log.warn('Avisos nos dados de autenticação', { warnings });
      await this.store(record);
    } catch (error) {
      log.error('Erro ao salvar dados de autenticação', { error: errorText(error) });
      throw error;
    }
  };

  /** Never rejects. */
  async read(): Promise<AuthReading> {
    log.info('🔍 getAuthData() CHAMADO', { at: new Date().toISOString(), item: STORAGE_KEYS.TV_DATA });
    try {
      if (await this.isBeingRemoved()) return { kind: 'empty' };
      const { text, isUnreadable } = await this.readText();
      const stored = text === null ? null : await this.recovery.recoverParsedAuthData(text, this.save);
      if (!stored) return { kind: isUnreadable ? 'unreadable' : 'empty' };

      const record = await this.withExpiry(stored);
      log.info('✅ Dados recuperados COM SUCESSO', {
        ...summaryOf(record),
        canRefresh: record.refreshToken !== undefined,
        expiresAt: record.expiresAt,
      });
      return { kind: 'found', record };
    } catch (error) {
      log.error('Erro ao recuperar dados de autenticação', { error: errorText(error) });
      return { kind: 'unreadable' };
    }
  }

  /** The login counts as gone from here on, even after a power cut. Rejects when a copy of it is still there. */
  async remove(): Promise<void> {
    this.isRemovalOpen = true;
    const isNoted = await guarded(log.warn, 'Falha ao registrar remoção pendente', async () => {
      await this.removals.add(LOGIN);
      return true;
    });
    const isDone = await this.removeCopies();
    if (!isDone && !isNoted) throw new Error('Remoção incompleta dos dados de autenticação');
  }

  private async store(record: AuthRecord): Promise<void> {
    const wasBeingRemoved = await this.isBeingRemoved();
    const { text: replaced } = await this.bundle.get();
    const label = replaced === null ? null : labelOf(replaced);
    // The date decides between copies, and the clock may have been set back since the last one.
    const storedAt = new Date(Math.max(Date.now(), (label?.storedAt ?? 0) + 1));
    const text = await wrapWithIntegrity(record, undefined, storedAt);
    // Comes before all that can wait: once renewed, the old tokens are worth nothing after a power cut.
    await this.bundle.save(text);
    this.isRemovalOpen = false;
    if (wasBeingRemoved) await this.removals.settle(LOGIN);
    void this.fileBackup.saveAuthBackup(text);

    await guarded(log.warn, 'Falha ao gravar token separado (não crítico)', () =>
      this.route.setStorageItem(STORAGE_KEYS.TV_AUTH_TOKEN, record.token),
    );
    if (replaced === null || wasBeingRemoved || label?.userId !== record.userId) {
      await guarded(log.warn, 'Erro ao remover backups de auth', () =>
        this.backups.removeBackupsOf(['TV_DATA', 'TV_AUTH_TOKEN']),
      );
    } else {
      await this.backups.createBackup('TV_DATA', replaced);
    }
    log.info('Dados de autenticação salvos com sucesso', {
      item: STORAGE_KEYS.TV_DATA,
      ...summaryOf(record),
      expiresAt: record.expiresAt,
      hasIntegrity: true,
      dataSize: text.length,
    });
  }

  private async readText(): Promise<{ text: string | null; isUnreadable: boolean }> {
    const bundle = await this.bundle.get();
    if (bundle.text !== null) {
      log.info('📦 Dados encontrados', { source: 'triple_store', length: bundle.text.length });
      return bundle;
    }
    const backup = await this.fileBackup.readAuthBackup();
    const isUnreadable = bundle.isUnreadable || backup.isUnreadable;
    if (backup.text === null) {
      if (isUnreadable) log.warn('Armazenamento de auth ilegível no momento');
      else {
        log.info('Nenhum dado de autenticação encontrado', {
          possibleCauses: ['Nunca autenticou', 'Dados foram limpos', 'Factory reset executado'],
        });
      }
      return { text: null, isUnreadable };
    }
    log.warn('authHydration.fallback_from_legacy_filesystem — triple-store vazio, restaurando');
    // A layer that can't be read now may hold a newer login than the backup.
    if (!bundle.isUnreadable) await this.restoreBundle(backup.text);
    log.info('📦 Dados encontrados', { source: 'filesystem_heal', length: backup.text.length });
    return { text: backup.text, isUnreadable };
  }

  private async restoreBundle(text: string): Promise<void> {
    await guarded(log.warn, 'Falha ao restaurar triple-store (não crítico)', async () => {
      await this.bundle.save(text);
      log.info('Triple-store restaurado a partir do backup FileSystem legado');
    });
  }

  private async withExpiry(stored: AuthRecord): Promise<AuthRecord> {
    if (stored.expiresAt !== undefined) {
      reportExpiry(stored);
      return stored;
    }
    const { record, isWorthStoring } = assumeExpiry(stored);
    if (isWorthStoring) {
      await guarded(log.warn, 'Falha ao persistir expiresAt migrado (não crítico)', async () => {
        await this.save(record);
        log.info('expiresAt migrado e persistido com sucesso', { expiresAt: record.expiresAt });
      });
    }
    return record;
  }

  /** Goes on with a removal that was cut short; true while something of it remains. */
  private async isBeingRemoved(): Promise<boolean> {
    if (!this.isRemovalOpen && !(await this.removals.has(LOGIN))) return false;
    const isDone = await guarded(log.warn, 'Falha ao concluir remoção de auth', () => this.removeCopies());
    return !isDone;
  }

  /** Tells whether nothing remains. */
  private async removeCopies(): Promise<boolean> {
    const copies = Promise.all([this.bundle.clear(), this.fileBackup.clearAuthBackup()]);
    await allDone([
      copies,
      this.route.removeStorageItem(STORAGE_KEYS.TV_AUTH_TOKEN),
      this.route.removeStorageItem(STORAGE_KEYS.TV_DATA),
    ]);
    const isDone = (await copies).every(Boolean);
    if (isDone) await this.removals.settle(LOGIN);
    this.isRemovalOpen = !isDone;
    return isDone;
  }
}

/** What the log may know of a login. */
const summaryOf = ({ tvId, userId, authenticatedAt }: AuthRecord) => ({
  tvId,
  userId: `${userId.slice(0, 8)}...`,
  authenticatedAt,
});
