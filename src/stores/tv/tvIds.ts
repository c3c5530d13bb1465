const CANONICAL = /^(tv|fallback)_[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i;

export function normalizeTvId(id: unknown): string {
  return typeof id === 'string' || typeof id === 'number' ? String(id).trim().toLowerCase() : '';
}

/** Whether both name the same screen; an empty id names none. */
export function tvIdsMatch(a: unknown, b: unknown): boolean {
  const id = normalizeTvId(a);
  return id !== '' && id === normalizeTvId(b);
}

export function isValidTvId(id: unknown): boolean {
  return typeof id === 'string' && CANONICAL.test(id);
}
