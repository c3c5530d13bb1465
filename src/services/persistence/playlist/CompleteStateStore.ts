import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../logging/getLogger';
import type { PersistenceBackups } from '../backups/PersistenceBackups';
import { wrapWithIntegrity } from '../integrityWrapper';
import { STORAGE_KEYS } from '../persistenceConstants';
import type { AuthRecord, CompleteStateRecord, MediaStateRecord } from '../records';
import { validateAuthData, validateMediaState } from '../recordValidation';
import type { StoragePlaces } from '../storagePlaces';
import { recoverParsedCompleteState } from './completeStateRecovery';

const KEY = STORAGE_KEYS.TV_COMPLETE_STATE;

const log = getLogger('persistence-service');

/** The playlist on the screen, beside the login it was first stored with. Its owner runs its operations in turn. */
export class CompleteStateStore {
  /** The stored login, so that a change of the playlist needn't read the old playlist back first. */
  private login: AuthRecord | null = null;

  constructor(
    private readonly places: StoragePlaces,
    private readonly backups: PersistenceBackups,
    private readonly getAuthData: () => Promise<AuthRecord | null>,
  ) {}

  /** Rejects when one of them isn't valid, or the storage fails. */
  save = async (auth: AuthRecord, mediaState: MediaStateRecord): Promise<void> => {
    const authCheck = validateAuthData(auth);
    const mediaCheck = validateMediaState(mediaState);
    log.debug('Salvando estado completo da TV', {
      login: authCheck.isValid,
      playlist: mediaCheck.isValid,
    });
    try {
      if (!authCheck.isValid) {
        log.error('Dados de autenticação inválidos', { errors: authCheck.errors });
        throw new Error(`Dados de auth inválidos: ${authCheck.errors.join(', ')}`);
      }
      if (!mediaCheck.isValid) {
        throw new Error(`Estado de mídia inválido: ${mediaCheck.errors.join(', ')}`);
      }
      const warnings = [...authCheck.warnings, ...mediaCheck.warnings];
      if (warnings.length > 0) log.warn('Avisos nos dados', { warnings });

      const previous = await this.places.storage.get(KEY);
      if (previous) await this.backups.createBackup('TV_COMPLETE_STATE', previous);
      await this.write(auth, mediaState);
      log.info('Estado completo salvo com sucesso (com integridade)');
    } catch (error) {
      log.error('Erro ao salvar estado completo', { error: errorText(error) });
      throw error;
    }
  };

  /** Never rejects. Without a stored playlist it gives the login alone. */
  async read(): Promise<CompleteStateRecord | null> {
    try {
      const text = await this.places.storage.get(KEY);
      if (text === null) {
        log.debug('Nenhum estado completo encontrado, tentando fallback');
        return await this.getAuthData();
      }
      const record = await recoverParsedCompleteState(text, {
        backups: this.backups,
        getAuthData: this.getAuthData,
        saveCompleteState: this.save,
      });
      if (!record) return null;
      if (hasExpired(record)) {
        log.info('Token no estado completo expirado, removendo');
        await this.remove();
        return null;
      }
      const { mediaState, tvId, userId, token } = record;
      log.debug('Estado completo recuperado', {
        tvId,
        userId: `${userId.slice(0, 8)}...`,
        login: token !== '',
        playlist: mediaState !== undefined,
        count: mediaState?.medias.length,
        currentIndex: mediaState?.currentMediaIndex,
        lastUpdated: mediaState?.lastUpdated,
      });
      return record;
    } catch (error) {
      log.error('Erro ao recuperar estado completo', { error: errorText(error) });
      return (await guarded(log.error, 'Erro no fallback para auth', this.getAuthData)) ?? null;
    }
  }

  async updateMediaState(mediaState: MediaStateRecord): Promise<void> {
    try {
      const login = this.login && !hasExpired(this.login) ? this.login : await this.readLogin();
      if (!login) {
        log.warn('Tentativa de atualizar mídia sem estado de auth salvo');
        return;
      }
      await this.write(login, mediaState);
      log.debug('Estado de mídia atualizado', {
        count: mediaState.medias.length,
        currentIndex: mediaState.currentMediaIndex,
        tvState: mediaState.tvState,
      });
    } catch (error) {
      log.error('Erro ao atualizar estado de mídia', { error: errorText(error) });
      throw error;
    }
  }

  async remove(): Promise<void> {
    this.forget();
    await this.places.secureStorage.removeItem(KEY);
  }

  /** To be called when somebody else has removed what is stored. */
  forget(): void {
    this.login = null;
  }

  private async readLogin(): Promise<AuthRecord | null> {
    const record = await this.read();
    if (!record) return null;
    const { mediaState: _replaced, ...login } = record;
    return login;
  }

  private async write(login: AuthRecord, mediaState: MediaStateRecord): Promise<void> {
    const stored = { ...mediaState, lastUpdated: new Date().toISOString() };
    await this.places.storage.set(KEY, await wrapWithIntegrity({ ...login, mediaState: stored }));
    this.login = login;
  }
}

const hasExpired = ({ expiresAt }: AuthRecord) =>
  expiresAt !== undefined && Date.parse(expiresAt) <= Date.now();
