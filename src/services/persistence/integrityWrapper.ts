/** Stored records travel in an envelope whose checksum tells a damaged one. It takes no secret. */
import { errorText } from '../../lib/errorText';
import { asRecord, isRecord, type JsonObject } from '../../lib/records';
import { device, type Digests } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { DATA_VERSION } from './persistenceConstants';
import type { ValidationResult } from './recordValidation';

interface IntegrityEnvelope {
  data: object;
  integrity: {
    checksum: string;
    /** The time of wrapping, ISO 8601. */
    timestamp: string;
    /** Length of the data's JSON text. */
    dataSize: number;
    version: string;
  };
}

const HOUR_MS = 3_600_000;
const OLD_AFTER_MS = 7 * 24 * HOUR_MS;

const SIMPLE = 'simple_';
const FAILED = 'error_';

const log = getLogger('persistence-service');

if (device.digests.available) log.info('Checksums robustos (MD5) em uso');
else log.warn('MD5 indisponível - usando checksums simples');

/** The JSON text of the record's envelope, ready to be stored. */
export async function wrapWithIntegrity(
  record: object,
  digests: Digests = device.digests,
  wrappedAt = new Date(),
): Promise<string> {
  const data = JSON.stringify(record);
  const integrity: IntegrityEnvelope['integrity'] = {
    checksum: await generateChecksum(record, digests),
    timestamp: wrappedAt.toISOString(),
    dataSize: data.length,
    version: DATA_VERSION,
  };
  // A playlist can be large: its text is made only once.
  return `{"data":${data},"integrity":${JSON.stringify(integrity)}}`;
}

/** Whether the value claims to be an envelope; records of old versions were stored bare. */
export function isEnvelope(value: unknown): boolean {
  const { data, integrity } = asRecord(value);
  return Boolean(data) && Boolean(integrity);
}

/** The record of an envelope, or null with the reasons why it can't be trusted. */
export async function unwrapWithIntegrity(
  value: unknown,
  digests: Digests = device.digests,
): Promise<{ data: JsonObject | null; validation: ValidationResult }> {
  if (!isRecord(value)) return refused('Dados corrompidos: estrutura inválida');
  const { data, integrity } = value;
  if (!isRecord(data) || !isRecord(integrity)) {
    return refused('Dados corrompidos: faltam dados ou integridade');
  }
  if (!(await validateChecksum(data, integrity['checksum'], digests))) {
    return refused('Dados corrompidos: checksum não confere');
  }
  return { data, validation: { isValid: true, errors: [], warnings: warningsOf(integrity, digests) } };
}

export async function generateChecksum(record: object, digests: Digests = device.digests): Promise<string> {
  try {
    return digests.available
      ? await digests.hex('MD5', checksumTextOf(record))
      : SIMPLE + generateSimpleChecksum(record);
  } catch (error) {
    log.error('Erro ao gerar checksum', { error: errorText(error) });
    return FAILED + Date.now().toString(16);
  }
}

/** A variant of the djb2 string hash, for devices without digests. */
export function generateSimpleChecksum(record: object): string {
  const text = checksumTextOf(record);
  let hash = 5381;
  for (let i = 0; i < text.length; i += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(i)) | 0;
  return Math.abs(hash).toString(16).padStart(8, '0');
}

export async function validateChecksum(
  record: object,
  expected: unknown,
  digests: Digests = device.digests,
): Promise<boolean> {
  if (typeof expected !== 'string' || expected === '') return false;
  try {
    if (expected.startsWith(SIMPLE)) return expected === SIMPLE + generateSimpleChecksum(record);
    if (expected.startsWith(FAILED)) {
      log.warn('Checksum de erro detectado');
      return false;
    }
    if (!/^[0-9a-f]{32}$/i.test(expected)) {
      log.warn('Formato de checksum desconhecido');
      return false;
    }
    if (!digests.available) {
      log.warn('Dados com checksum MD5, mas sem MD5 neste dispositivo - migração necessária');
      return true;
    }
    return expected === (await digests.hex('MD5', checksumTextOf(record)));
  } catch (error) {
    log.error('Erro ao validar checksum', { error: errorText(error) });
    return false;
  }
}

/**
 * Nested objects keep only the members whose names the record itself has, too. That was hardly meant, but stored
 * checksums were made this way; it leaves the playlist of a complete state out of its checksum.
 */
function checksumTextOf(record: object): string {
  return JSON.stringify(record, Object.keys(record).sort());
}

function warningsOf({ checksum, timestamp, version }: JsonObject, digests: Digests): string[] {
  const warnings: string[] = [];
  if (version !== DATA_VERSION) {
    warnings.push(`Versão de dados diferente: ${String(version)} vs ${DATA_VERSION}`);
  }
  const ageMs = Date.now() - Date.parse(String(timestamp));
  if (ageMs > OLD_AFTER_MS) warnings.push(`Dados antigos: ${Math.round(ageMs / HOUR_MS)} horas`);
  if (String(checksum).startsWith(SIMPLE)) {
    warnings.push('Usando checksum simplificado - considere atualizar app');
  } else if (!digests.available) {
    warnings.push('Dados com MD5 robusta mas app em modo compatibilidade');
  }
  return warnings;
}

const refused = (error: string) => ({
  data: null,
  validation: { isValid: false, errors: [error], warnings: [] },
});
