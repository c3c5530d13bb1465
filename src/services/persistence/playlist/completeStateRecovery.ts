import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { asRecord } from '../../../lib/records';
import { getLogger } from '../../logging/getLogger';
import type { PersistenceBackups } from '../backups/PersistenceBackups';
import { openStored, type OpenedRecord } from '../openStored';
import {
  toCompleteStateRecord,
  type AuthRecord,
  type CompleteStateRecord,
  type MediaStateRecord,
} from '../records';
import { validateAuthData, validateMediaState, type ValidationResult } from '../recordValidation';

/** What the recovery works with. */
export interface CompleteStateRecoveryHost {
  backups: PersistenceBackups;
  getAuthData: () => Promise<AuthRecord | null>;
  /** Leaves the stored login alone: it may have been renewed since, or removed. */
  saveCompleteState: (auth: AuthRecord, mediaState: MediaStateRecord) => Promise<void>;
}

const log = getLogger('persistence-service');

const AFTER_CORRUPTION = {
  recovered: 'Estado completo recuperado do backup',
  recoveredBare: 'Estado completo recuperado do backup (formato antigo)',
  refused: 'Backup de estado completo também corrompido',
  refusedBare: 'Backup inválido',
};
const AFTER_PARSE_ERROR = {
  recovered: 'Estado recuperado do backup após erro de parse',
  recoveredBare: 'Estado recuperado do backup após erro de parse',
  refused: 'Backup também inválido',
  refusedBare: 'Backup também inválido',
};

/** Turns a stored text into a complete state. When neither it nor its backup is any good, the login alone is left. */
export async function recoverParsedCompleteState(
  text: string,
  host: CompleteStateRecoveryHost,
): Promise<CompleteStateRecord | null> {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch (error) {
    log.error('Erro ao fazer parse do estado completo', { error: errorText(error) });
    return recoverFromKeyBackup(AFTER_PARSE_ERROR, host);
  }
  const stored = await openStored(value, validateAuthData);
  if (stored.isBare) return migrate(stored, host);
  if (!stored.data) {
    log.error('Estado completo corrompido', { errors: stored.errors });
    return recoverFromKeyBackup(AFTER_CORRUPTION, host);
  }
  if (stored.warnings.length > 0) log.warn('Avisos no estado completo', { warnings: stored.warnings });
  return toCompleteStateRecord(stored.data);
}

async function migrate(
  { data, errors }: OpenedRecord,
  host: CompleteStateRecoveryHost,
): Promise<CompleteStateRecord | null> {
  log.info('Estado completo no formato antigo detectado, atualizando');
  const record = toCompleteStateRecord(data);
  if (!record) {
    log.error('Auth no estado antigo inválido', { errors });
    return null;
  }
  const { mediaState, ...auth } = record;
  const mediaErrors = mediaErrorsOf(data);
  if (mediaErrors.length > 0) log.warn('Mídia no estado antigo inválida', { errors: mediaErrors });
  if (!mediaState || mediaErrors.length > 0) return auth;
  await guarded(log.warn, 'Falha ao persistir estado migrado (não crítico)', () =>
    host.saveCompleteState(auth, mediaState),
  );
  return record;
}

async function recoverFromKeyBackup(
  texts: typeof AFTER_CORRUPTION,
  { backups, getAuthData }: CompleteStateRecoveryHost,
): Promise<CompleteStateRecord | null> {
  const backup = await backups.restoreFromBackup('TV_COMPLETE_STATE');
  if (backup === null) {
    log.warn('Nenhum backup de estado completo válido encontrado');
    return getAuthData();
  }
  const { isBare, data, errors } = await openStored(backup, validateWhole);
  const record = toCompleteStateRecord(data);
  if (!record) {
    log.warn(isBare ? texts.refusedBare : texts.refused, { errors });
    return getAuthData();
  }
  log.info(isBare ? texts.recoveredBare : texts.recovered);
  return record;
}

function validateWhole(value: unknown): ValidationResult {
  const auth = validateAuthData(value);
  const errors = [...auth.errors, ...mediaErrorsOf(value)];
  return { ...auth, errors, isValid: errors.length === 0 };
}

function mediaErrorsOf(value: unknown): string[] {
  const { mediaState } = asRecord(value);
  return mediaState == null ? [] : validateMediaState(mediaState).errors;
}
