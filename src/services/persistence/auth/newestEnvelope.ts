import { asRecord, asText } from '../../../lib/records';
import { safeJsonParse } from '../../../lib/safeJsonParse';
import { unwrapWithIntegrity } from '../integrityWrapper';

interface Candidate {
  text: string;
  isWhole: boolean;
  storedAt: number;
  /** Until when the login can be renewed, by the server's clock; not a number when it doesn't tell. */
  renewableUntil: number;
}

/**
 * Chooses among different copies of the login: a damaged one never wins over one whose checksum holds, and a newer
 * one wins over an older one. The earlier copy wins a tie.
 */
export async function newestEnvelope(texts: readonly string[]): Promise<string> {
  const candidates = await Promise.all(texts.map(toCandidate));
  const whole = candidates.filter(({ isWhole }) => isWhole);
  return (whole.length > 0 ? whole : candidates).reduce((best, next) => (isNewer(next, best) ? next : best))
    .text;
}

async function toCandidate(text: string): Promise<Candidate> {
  const envelope = safeJsonParse(text, null);
  const { validation } = await unwrapWithIntegrity(envelope);
  const { data, integrity } = asRecord(envelope);
  return {
    text,
    isWhole: validation.isValid,
    storedAt: dateOf(asRecord(integrity)['timestamp']) || 0,
    renewableUntil: dateOf(asRecord(data)['refreshExpiresAt']),
  };
}

/** The screen's own clock may have been set back between the two, and the older tokens are spent. */
function isNewer(a: Candidate, b: Candidate): boolean {
  return (a.renewableUntil - b.renewableUntil || a.storedAt - b.storedAt) > 0;
}

const dateOf = (value: unknown) => Date.parse(asText(value) ?? '');
