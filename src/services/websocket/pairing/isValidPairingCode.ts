/** Older servers issue letters too. */
export function isValidPairingCode(code: unknown): code is string {
  return typeof code === 'string' && /^[A-Za-z0-9]{4,8}$/.test(code);
}
