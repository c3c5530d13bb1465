import { isRecord } from '../../../lib/records';
import { HttpError } from '../../http/HttpError';

/** These speak of the token or of the moment, not of what was sent. */
const OTHER_REASONS = [401, 403, 408, 429];

/** Whether our server itself won't take what was sent. A portal or a firewall in between answers with a page. */
export function isRefusedByServer(error: unknown): boolean {
  if (!(error instanceof HttpError) || error.status < 400 || error.status >= 500) return false;
  return !OTHER_REASONS.includes(error.status) && isJsonObject(error.body);
}

function isJsonObject(text: string): boolean {
  try {
    return isRecord(JSON.parse(text));
  } catch {
    // A page, or nothing.
    return false;
  }
}
