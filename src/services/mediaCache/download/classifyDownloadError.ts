import { errorText } from '../../../lib/errorText';

export interface DownloadErrorKind {
  /** As the server knows it. */
  code: string;
  /** Trying the same again is of no use. */
  isPermanent: boolean;
}

interface Failure {
  message: string;
  status: number | undefined;
}

type Rule = [code: string, isPermanent: boolean, matches: (failure: Failure) => boolean];

const contains =
  (...texts: string[]) =>
  ({ message }: Failure) =>
    texts.some((text) => message.includes(text));

const matches =
  (pattern: RegExp) =>
  ({ message }: Failure) =>
    pattern.test(message);

/** The first that matches holds. */
const RULES: readonly Rule[] = [
  ['DOWNLOAD_DISABLED', true, matches(/^DOWNLOAD_DISABLED$/)],
  ['PERMANENT_FAILURE_COOLDOWN', true, matches(/^PERMANENT_FAILURE_COOLDOWN$/)],
  ['URL_UNDEFINED', true, contains('URL da mídia não definida', 'URL_UNDEFINED')],
  ['FIREBASE_UNAUTHORIZED', true, contains('Firebase Storage sem token', 'FIREBASE_UNAUTHORIZED')],
  ['MD5_MISMATCH', true, contains('MD5 checksum mismatch', 'MD5_MISMATCH')],
  ['HTTP_404', true, ({ status }) => status === 404],
  ['HTTP_403', true, ({ status }) => status === 403],
  ['STORAGE_FULL', true, matches(/^STORAGE_FULL$|storage full|ENOSPC|no space/i)],
  ['NETWORK_OFFLINE', false, matches(/^NETWORK_OFFLINE$|offline/i)],
  ['DOWNLOAD_TIMEOUT', false, matches(/DOWNLOAD_TIMEOUT|timeout|timed out/i)],
  ['STALE_SESSION', false, matches(/^STALE_SESSION$/)],
  ['HTTP_5XX', false, ({ status = 0 }) => status >= 500 && status < 600],
  [
    'NETWORK_ERROR',
    false,
    matches(/network|connect|socket|econnreset|etimedout|resolve host|end of stream|\bssl/i),
  ],
];

export function classifyDownloadError(error: unknown): DownloadErrorKind {
  const message = errorText(error);
  const failure = { message, status: statusIn(message) };
  const rule = RULES.find(([, , isMet]) => isMet(failure));
  return rule ? { code: rule[0], isPermanent: rule[1] } : { code: 'UNKNOWN', isPermanent: false };
}

function statusIn(message: string): number | undefined {
  const status = Number(/\bHTTP[\s_]?(\d{3})\b/i.exec(message)?.[1]);
  return status >= 100 && status < 600 ? status : undefined;
}
