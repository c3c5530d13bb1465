import { asRecord, type JsonObject } from '../../lib/records';
import { isEnvelope, unwrapWithIntegrity } from './integrityWrapper';
import type { ValidationResult } from './recordValidation';

/** A stored value, looked at: its record, or null with the reasons why it can't be used. */
export interface OpenedRecord {
  /** Old versions stored records without an envelope. */
  isBare: boolean;
  data: JsonObject | null;
  errors: string[];
  warnings: string[];
}

export async function openStored(
  value: unknown,
  validateBare: (value: unknown) => ValidationResult,
): Promise<OpenedRecord> {
  if (isEnvelope(value)) {
    const { data, validation } = await unwrapWithIntegrity(value);
    return { isBare: false, data, errors: validation.errors, warnings: validation.warnings };
  }
  const { isValid, errors, warnings } = validateBare(value);
  return { isBare: true, data: isValid ? asRecord(value) : null, errors, warnings };
}
