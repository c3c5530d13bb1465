export function normalizeTvId(id: unknown): string {
  return typeof id === 'string' || typeof id === 'number' ? String(id).trim().toLowerCase() : '';
}

/** Whether both name the same screen; an empty id names none. */
export function tvIdsMatch(a: unknown, b: unknown): boolean {
  const id = normalizeTvId(a);
  return id !== '' && id === normalizeTvId(b);
}
