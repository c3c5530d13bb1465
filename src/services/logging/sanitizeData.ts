import { isRecord } from '../../lib/records';
import { withoutSecrets } from './withoutSecrets';

const SENSITIVE_WORDS = [
  'password',
  'token',
  'apiKey',
  'secret',
  'key',
  'userId',
  'tvId',
  'sessionId',
  'mediaId',
  'mediaUrl',
  'email',
  'username',
  'auth',
  'credential',
];
const SENSITIVE_NAME = new RegExp(SENSITIVE_WORDS.join('|'), 'i');
/** With these, whoever reads the log could take the screen's place. */
const CREDENTIAL_NAME = /token$|^(?:device_?bind|platform_?id|android_?id)$/i;

/**
 * A copy of a log line's context without secrets: its own sensitive fields are masked, and in what they hold the
 * credentials. What lies deeper is the caller's to keep clean.
 */
export function sanitizeData(data: unknown): unknown {
  if (!isRecord(data)) return withoutCredentials(data);
  const masked: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(data)) {
    if (SENSITIVE_NAME.test(name) || isCredential(name, value)) masked[name] = mask(value);
    // The original would come back in here with its secrets in the clear.
    else masked[name] = value === data ? '[Circular]' : withoutCredentials(value);
  }
  return masked;
}

/** The very same value when there are none in it. */
function withoutCredentials(value: unknown): unknown {
  // Errors quote what the server has refused.
  if (typeof value === 'string') return withoutSecrets(value);
  if (!isRecord(value)) return value;
  const found = Object.entries(value).filter(([name, member]) => isCredential(name, member));
  if (found.length === 0) return value;
  return { ...value, ...Object.fromEntries(found.map(([name, member]) => [name, mask(member)])) };
}

const isCredential = (name: string, value: unknown) =>
  typeof value === 'string' && CREDENTIAL_NAME.test(name);

function mask(value: unknown): string {
  if (typeof value !== 'string') return '[PROTECTED]';
  return value.length > 6 ? `${value.slice(0, 3)}...${value.slice(-3)}` : '***';
}
