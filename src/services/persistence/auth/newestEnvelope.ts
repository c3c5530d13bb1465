import { asRecord, asText } from '../../../lib/records';
import { unwrapWithIntegrity } from '../integrityWrapper';
import { safeJsonParse } from '../safeJsonParse';

/**
 * Chooses among different copies of the login: a damaged one never wins over one whose checksum holds, and a newer
 * one wins over an older one. The earlier copy wins a tie.
 */
export async function newestEnvelope(texts: readonly string[]): Promise<string> {
  const candidates = await Promise.all(
    texts.map(async (text) => {
      const { validation } = await unwrapWithIntegrity(safeJsonParse(text, null));
      return { text, isWhole: validation.isValid, ...labelOf(text) };
    }),
  );
  const whole = candidates.filter(({ isWhole }) => isWhole);
  return (whole.length > 0 ? whole : candidates).reduce((best, next) =>
    next.storedAt > best.storedAt ? next : best,
  ).text;
}

/** When a copy of the login was stored, as its envelope says, and whose it is. */
export function labelOf(text: string): { storedAt: number; userId: string | undefined } {
  const stored = asRecord(safeJsonParse(text, null));
  const { timestamp } = asRecord(stored['integrity']);
  const { userId } = asRecord(stored['data'] ?? stored);
  return { storedAt: Date.parse(asText(timestamp) ?? '') || 0, userId: asText(userId) };
}
