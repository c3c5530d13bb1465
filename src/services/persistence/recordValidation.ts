/** What may be stored: errors refuse a record, warnings only go to the log. */
import { asRecord, isRecord } from '../../lib/records';

export interface ValidationResult {
  isValid: boolean;
  errors: string[];
  warnings: string[];
}

const DAY_MS = 24 * 3_600_000;
const OLD_LOGIN_MS = 30 * DAY_MS;

export function validateAuthData(value: unknown): ValidationResult {
  if (!isRecord(value)) return judged(['Dados inválidos: não é um objeto']);
  const errors: string[] = [];
  const warnings: string[] = [];
  const { token, tvId, userId, authenticatedAt, refreshToken, expiresAt } = value;

  if (!isTextOf(10, token)) errors.push('Token inválido ou muito curto');
  if (tvId != null && !isTextOf(5, tvId)) {
    warnings.push(
      'TV ID presente no auth blob mas malformado — ignorando (tvId now lives in tvIdentityManager)',
    );
  }
  if (!isTextOf(5, userId)) errors.push('User ID inválido ou muito curto');

  if (!isTextOf(1, authenticatedAt)) {
    errors.push('Data de autenticação inválida');
  } else if (!isDate(authenticatedAt)) {
    errors.push('Data de autenticação malformada');
  } else {
    const ageMs = Date.now() - Date.parse(authenticatedAt);
    if (ageMs > OLD_LOGIN_MS) {
      warnings.push(`Dados de autenticação antigos (${Math.round(ageMs / DAY_MS)} dias)`);
    }
  }

  if (refreshToken !== undefined && typeof refreshToken !== 'string') {
    warnings.push('Refresh token deve ser string');
  }
  if (expiresAt !== undefined && typeof expiresAt !== 'string') {
    warnings.push('Data de expiração deve ser string');
  } else if (expiresAt !== undefined) {
    if (!isDate(expiresAt)) warnings.push('Data de expiração malformada');
    else if (Date.parse(expiresAt) <= Date.now()) {
      warnings.push('Token expirado (pode ser skew de relógio — grace period aplicado na leitura)');
    }
  }
  return judged(errors, warnings);
}

export function validateMediaState(value: unknown): ValidationResult {
  if (!isRecord(value)) return judged(['Estado de mídia inválido: não é um objeto']);
  const errors: string[] = [];
  const warnings: string[] = [];
  const { medias, currentMediaIndex, lastUpdated, tvState } = value;

  if (Array.isArray(medias)) {
    medias.forEach((media: unknown, i) =>
      warnings.push(...warningsOfMedia(media).map((warning) => `Mídia ${i}: ${warning}`)),
    );
  } else {
    errors.push('Lista de mídias deve ser um array');
  }
  if (typeof currentMediaIndex !== 'number' || currentMediaIndex < 0) {
    warnings.push('Índice de mídia atual inválido');
  }
  if (!isTextOf(1, lastUpdated)) warnings.push('Data de última atualização inválida');
  else if (!isDate(lastUpdated)) warnings.push('Data de última atualização malformada');
  if (!isTextOf(1, tvState)) warnings.push('Estado da TV inválido');
  return judged(errors, warnings);
}

function warningsOfMedia(value: unknown): string[] {
  const warnings: string[] = [];
  const media = asRecord(value);
  if (!isTextOf(1, media['id'])) warnings.push('ID inválido');
  if (!isTextOf(1, media['title'])) warnings.push('título inválido');
  if (media['type'] !== 'image' && media['type'] !== 'video') warnings.push('tipo inválido');
  for (const name of ['scheduleStart', 'scheduleEnd']) {
    const time = media[name];
    if (time == null) continue;
    if (typeof time !== 'string') warnings.push(`${name} deve ser string ISO 8601`);
    else if (!isDate(time)) warnings.push(`${name} malformado`);
  }
  return warnings;
}

const judged = (errors: string[], warnings: string[] = []): ValidationResult => ({
  isValid: errors.length === 0,
  errors,
  warnings,
});

const isTextOf = (minLength: number, value: unknown): value is string =>
  typeof value === 'string' && value.length >= minLength;

const isDate = (text: string) => !Number.isNaN(Date.parse(text));
