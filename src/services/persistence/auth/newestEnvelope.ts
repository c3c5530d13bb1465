import { asRecord } from '../../../lib/records';
import { safeJsonParse } from '../../../lib/safeJsonParse';
import { unwrapWithIntegrity } from '../integrityWrapper';

/**
 * Chooses among different copies of the login: a damaged one never wins over one whose checksum holds, and a newer
 * one wins over an older one. The earlier copy wins a tie.
 */
export async function newestEnvelope(texts: readonly string[]): Promise<string> {
  const candidates = await Promise.all(
    texts.map(async (text) => {
      const envelope = safeJsonParse(text, null);
      const { validation } = await unwrapWithIntegrity(envelope);
      return { text, isWhole: validation.isValid, time: bundleTimestamp(envelope) };
    }),
  );
  const whole = candidates.filter(({ isWhole }) => isWhole);
  return (whole.length > 0 ? whole : candidates).reduce((best, next) => (next.time > best.time ? next : best))
    .text;
}

function bundleTimestamp(envelope: unknown): number {
  const { timestamp } = asRecord(asRecord(envelope)['integrity']);
  return Date.parse(String(timestamp)) || 0;
}
