import { asRecord, isRecord } from '../../lib/records';

/** Why the server says that this screen was removed; null when the body says no such thing. */
export function parseTvGoneReason(bodyText: string): string | null {
  let body: unknown;
  try {
    body = JSON.parse(bodyText);
  } catch {
    return null;
  }
  const { detail } = asRecord(body);
  const { unpaired, reason } = asRecord(isRecord(detail) ? detail : body);
  if (unpaired !== true) return null;
  return typeof reason === 'string' ? reason : 'tv_gone_410';
}
