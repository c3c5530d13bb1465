import { isCanonicalGenerated } from './tvId';

export function normalizeTvId(id: unknown): string {
  return typeof id === 'string' || typeof id === 'number' ? String(id).trim().toLowerCase() : '';
}

/** Whether both name the same screen; an empty id names none. */
export function tvIdsMatch(a: unknown, b: unknown): boolean {
  const id = normalizeTvId(a);
  return id !== '' && id === normalizeTvId(b);
}

/** Whether the id has the form of those that screens make, in this version or an earlier one. */
export function isValidTvId(id: unknown): boolean {
  return isCanonicalGenerated(typeof id === 'string' ? id.replace(/^fallback_/i, 'tv_') : id);
}
