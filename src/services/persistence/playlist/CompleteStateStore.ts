import { allDone } from '../../../lib/allDone';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../logging/getLogger';
import type { PersistenceBackups } from '../backups/PersistenceBackups';
import { wrapWithIntegrity } from '../integrityWrapper';
import { STORAGE_KEYS } from '../storedKeys';
import type { AuthRecord, CompleteStateRecord, MediaStateRecord } from '../records';
import { validateAuthData, validateMediaState } from '../recordValidation';
import type { StoragePlaces } from '../storagePlaces';
import { recoverParsedCompleteState } from './completeStateRecovery';
import { PlaylistPositionStore, type PlaylistPosition } from './PlaylistPositionStore';

const KEY = STORAGE_KEYS.TV_COMPLETE_STATE;

const log = getLogger('persistence-service');

/**
 * The playlist of the screen and the place in it. A copy of the login lies beside the list, which tells whose it is;
 * the login that counts is the one of the login's own record. Its owner runs its operations in turn.
 */
export class CompleteStateStore {
  private readonly position: PlaylistPositionStore;

  constructor(
    private readonly places: StoragePlaces,
    private readonly backups: PersistenceBackups,
    private readonly getAuthData: () => Promise<AuthRecord | null>,
  ) {
    this.position = new PlaylistPositionStore(places.storage);
  }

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
      const [text, login] = await Promise.all([this.places.storage.get(KEY), this.getAuthData()]);
      if (text === null) {
        log.debug('Nenhum estado completo encontrado, tentando fallback');
        return login;
      }
      const stored = await recoverParsedCompleteState(text, {
        backups: this.backups,
        getAuthData: async () => login,
        saveCompleteState: this.save,
      });
      if (!stored?.mediaState) return login ?? stored;
      if (login && login.userId !== stored.userId) {
        log.warn('Playlist de outra conta removida');
        await this.remove();
        return login;
      }
      const { mediaState: list, ...copy } = stored;
      const mediaState = await this.atPosition(list);
      log.debug('Estado completo recuperado', {
        hasLogin: login !== null,
        count: mediaState.medias.length,
        currentIndex: mediaState.currentMediaIndex,
        lastUpdated: mediaState.lastUpdated,
      });
      return { ...(login ?? copy), mediaState };
    } catch (error) {
      log.error('Erro ao recuperar estado completo', { error: errorText(error) });
      return (await guarded(log.error, 'Erro no fallback para auth', this.getAuthData)) ?? null;
    }
  }

  /** Writes the list only when it isn't the stored one. */
  async updateMediaState(mediaState: MediaStateRecord): Promise<void> {
    try {
      const login = (await this.getAuthData()) ?? (await this.read());
      if (!login) {
        log.warn('Tentativa de atualizar mídia sem estado de auth salvo');
        return;
      }
      if (await this.isStored(login, mediaState.medias)) await this.savePosition(positionIn(mediaState));
      else await this.write(login, mediaState);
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

  /** It may take the disk a moment: nothing is lost with it but a picture that is seen again. */
  async savePosition(position: PlaylistPosition): Promise<void> {
    this.position.save(position);
  }

  /** Null when none is stored, or it can't be read. Never rejects. */
  async readPosition(): Promise<PlaylistPosition | null> {
    const position = await this.readOwnPosition();
    if (position) return position;
    // The logic before this one kept it in the list's record alone.
    const { mediaState } = ((await this.read()) ?? {}) as Partial<CompleteStateRecord>;
    return mediaState ? positionIn(mediaState) : null;
  }

  async remove(): Promise<void> {
    await allDone([this.places.secureStorage.removeItem(KEY), this.position.remove()]);
  }

  /** For a screen that has got a new owner. */
  async removeUnlessOf(userId: string): Promise<void> {
    const text = await this.places.storage.get(KEY);
    if (text !== null && belongsTo(userId, text)) return;
    await this.backups.removeBackupsOf(['TV_COMPLETE_STATE']);
    if (text !== null) await this.remove();
  }

  /** To be called when somebody else has removed what is stored. */
  forget(): void {
    this.position.forget();
  }

  /** Looks at the text: a long playlist takes too long to read for every look. */
  private async isStored({ userId }: AuthRecord, medias: MediaStateRecord['medias']): Promise<boolean> {
    // What can't be read is best replaced.
    const text = await guarded(log.warn, 'Falha ao ler a playlist persistida', () =>
      this.places.storage.get(KEY),
    );
    return Boolean(text && belongsTo(userId, text) && text.includes(`"medias":${JSON.stringify(medias)},`));
  }

  private async readOwnPosition(): Promise<PlaylistPosition | null> {
    return (await guarded(log.warn, 'Falha ao ler posição da playlist', () => this.position.read())) ?? null;
  }

  private async atPosition(mediaState: MediaStateRecord): Promise<MediaStateRecord> {
    const position = await this.readOwnPosition();
    if (!position) return mediaState;
    const { medias } = mediaState;
    const { mediaId, currentMediaIndex } = position;
    if (medias[currentMediaIndex]?.id === mediaId) return { ...mediaState, currentMediaIndex };
    const index = medias.findIndex(({ id }) => id === mediaId);
    return index < 0 ? mediaState : { ...mediaState, currentMediaIndex: index };
  }

  private async write(login: AuthRecord, mediaState: MediaStateRecord): Promise<void> {
    const { medias, currentMediaIndex, tvState } = mediaState;
    const stored = { medias, currentMediaIndex, tvState, lastUpdated: new Date().toISOString() };
    await this.places.storage.set(KEY, await wrapWithIntegrity({ ...login, mediaState: stored }));
    await this.savePosition(positionIn(mediaState));
  }
}

const positionIn = ({ medias, currentMediaIndex }: MediaStateRecord): PlaylistPosition => ({
  mediaId: medias[currentMediaIndex]?.id ?? null,
  currentMediaIndex,
});

const belongsTo = (userId: string, text: string) => text.includes(`"userId":${JSON.stringify(userId)}`);
