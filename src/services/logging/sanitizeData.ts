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

/**
 * A copy of a log line's context with its sensitive fields masked. Only the context's own fields are looked at:
 * what lies deeper is the caller's to keep clean.
 */
export function sanitizeData(data: unknown): unknown {
  if (typeof data !== 'object' || data === null || Array.isArray(data)) return data;
  const masked: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(data)) {
    if (SENSITIVE_NAME.test(name)) masked[name] = mask(value);
    // The original would come back in here with its secrets in the clear.
    else masked[name] = value === data ? '[Circular]' : value;
  }
  return masked;
}

function mask(value: unknown): string {
  if (typeof value !== 'string') return '[PROTECTED]';
  return value.length > 6 ? `${value.slice(0, 3)}...${value.slice(-3)}` : '***';
}
