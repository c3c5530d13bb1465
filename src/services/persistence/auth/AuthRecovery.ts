import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../logging/getLogger';
import type { PersistenceBackups } from '../backups/PersistenceBackups';
import { openStored } from '../openStored';
import { toAuthRecord, type AuthRecord } from '../records';
import { validateAuthData } from '../recordValidation';
import type { FsAuthBackup } from './FsAuthBackup';

type SaveAuth = (record: AuthRecord) => Promise<void>;

const log = getLogger('persistence-service');

const AFTER_CORRUPTION = {
  recovered: 'Dados recuperados do backup com sucesso',
  recoveredBare: 'Dados recuperados do backup (formato antigo)',
  refused: 'Backup também corrompido',
  refusedBare: 'Backup inválido',
};
const AFTER_PARSE_ERROR = {
  recovered: 'Dados recuperados do backup após erro de parse',
  recoveredBare: 'Dados recuperados do backup após erro de parse',
  refused: 'Backup também inválido',
  refusedBare: 'Backup também inválido',
};

/** Turns what was stored into a login, from a backup if need be. Never rejects. */
export class AuthRecovery {
  constructor(
    private readonly backups: PersistenceBackups,
    private readonly fileBackup: FsAuthBackup,
  ) {}

  async recoverParsedAuthData(text: string, save: SaveAuth): Promise<AuthRecord | null> {
    let value: unknown;
    try {
      value = JSON.parse(text);
    } catch (error) {
      log.error('Erro ao fazer parse dos dados', { error: errorText(error) });
      return this.recoverFromKeyBackup(AFTER_PARSE_ERROR);
    }
    const { isBare, data, errors, warnings } = await openStored(value, validateAuthData);
    if (isBare) {
      log.debug('Dados no formato antigo detectados, atualizando');
      if (!data) log.error('Dados antigos inválidos', { errors });
      if (warnings.length > 0) log.warn('Avisos nos dados antigos', { warnings });
      return this.storeAgain(toAuthRecord(data), save);
    }
    if (!data) {
      log.error('Dados corrompidos detectados', { errors });
      return this.recoverFromKeyBackup(AFTER_CORRUPTION, save);
    }
    if (warnings.length > 0) log.warn('Avisos nos dados recuperados', { warnings });
    return toAuthRecord(data);
  }

  async recoverFromFilesystemBackup(): Promise<AuthRecord | null> {
    const { text } = await this.fileBackup.readAuthBackup();
    if (text === null) return null;
    try {
      const { isBare, data, errors } = await openStored(JSON.parse(text), validateAuthData);
      if (!data) {
        const reason = isBare
          ? 'FileSystem backup inválido'
          : 'FileSystem backup também corrompido (integrity inválida)';
        log.warn(reason, { errors });
        return null;
      }
      log.warn(
        isBare
          ? 'authHydration.recovered_from_filesystem_backup (legado)'
          : 'authHydration.recovered_from_filesystem_backup',
      );
      return toAuthRecord(data);
    } catch (error) {
      log.warn('Falha ao recuperar do FileSystem backup (não crítico)', { error: errorText(error) });
      return null;
    }
  }

  /** Only an envelope is stored again, and only when asked to. */
  private async recoverFromKeyBackup(
    texts: typeof AFTER_CORRUPTION,
    save?: SaveAuth,
  ): Promise<AuthRecord | null> {
    const backup = await this.backups.restoreFromBackup('TV_DATA');
    if (backup === null) return this.recoverFromFilesystemBackup();

    const { isBare, data, errors } = await openStored(backup, validateAuthData);
    const record = toAuthRecord(data);
    if (!record) {
      log.warn(isBare ? texts.refusedBare : texts.refused, { errors });
      return this.recoverFromFilesystemBackup();
    }
    log.info(isBare ? texts.recoveredBare : texts.recovered);
    return save && !isBare ? this.storeAgain(record, save) : record;
  }

  /** A store that takes nothing, such as a full one, is no reason to lose a record that could be read. */
  private async storeAgain(record: AuthRecord | null, save: SaveAuth): Promise<AuthRecord | null> {
    if (record) {
      await guarded(log.warn, 'Falha ao persistir dados recuperados (não crítico)', () => save(record));
    }
    return record;
  }
}
