import { HttpError } from '../../http/HttpError';

/** These speak of the token or of the moment, not of what was sent. */
const OTHER_REASONS = [401, 403, 408, 429];

/** Whether our server itself won't take what was sent. */
export function isRefusedByServer(error: unknown): boolean {
  if (!(error instanceof HttpError) || !error.isFromApi) return false;
  const { status } = error;
  return status >= 400 && status < 500 && !OTHER_REASONS.includes(status);
}

/** The server also fails over a single thing that it can't store, as what tells of a media that has been deleted. */
export const mayBeRefusal = (error: unknown): boolean =>
  isRefusedByServer(error) || (error instanceof HttpError && error.isFromApi && error.status === 500);
