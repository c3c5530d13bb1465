/** Finding the playlist in the server's answer, and telling the log how far the answer keeps to the contract. */
import * as v from 'valibot';

import { TVPlaylistListResponseSchema, TVPlaylistMediaItemSchema } from '../../contracts/playerSchemas';
import { asRecord, isRecord } from '../../lib/records';
import { schemaIssuesText } from '../../lib/schemaIssues';
import { getLogger } from '../logging/getLogger';

const log = getLogger('http');

const MAX_REPORTED_ITEMS = 3;
/** One mistake of the server's can stand in every item of a long playlist, at every refresh. */
const MAX_REPORTED_ISSUES = 10;

/** The list in a response, wherever the server of the day puts it; null with a warning when there is none. */
export function extractArrayFromResponse(body: unknown): unknown[] | null {
  const outer = asRecord(body);
  const inner = asRecord(outer['data']);
  const places = [
    body,
    inner['media'],
    outer['media'],
    outer['medias'],
    outer['data'],
    inner['medias'],
    outer['files'],
    outer['items'],
  ];
  const list: unknown[] | undefined = places.find((place) => Array.isArray(place));
  if (list) return list;
  log.warn('Unable to extract media array from response', {
    type: typeof body,
    ...(isRecord(body) && { fields: Object.keys(body) }),
  });
  return null;
}

/** Only reports: the screen plays what it can of a list, contract or not. */
export function reportContractBreaches(body: unknown, items: readonly unknown[]): void {
  const envelope = v.safeParse(TVPlaylistListResponseSchema, body);
  if (!envelope.success) {
    log.warn('TV playlist envelope failed contract validation', {
      issues: schemaIssuesText(envelope.issues.slice(0, MAX_REPORTED_ISSUES)),
    });
  } else if (envelope.output.scope !== 'tv_playlist') {
    log.warn('Unexpected scope for TV playlist endpoint', { scope: envelope.output.scope });
  }

  // A valid envelope vouches for its items.
  const invalid = envelope.success ? 0 : reportInvalidItems(items);
  if (invalid > 0) {
    log.warn('Media contract validation summary', {
      total: items.length,
      valid: items.length - invalid,
      invalid,
    });
  } else if (items.length > 0) {
    log.debug('All media items passed contract validation', { count: items.length });
  }
}

function reportInvalidItems(items: readonly unknown[]): number {
  let invalid = 0;
  for (const item of items) {
    const { success, issues } = v.safeParse(TVPlaylistMediaItemSchema, item);
    if (success) continue;
    invalid += 1;
    if (invalid > MAX_REPORTED_ITEMS) continue;
    log.warn('Media item failed contract validation', {
      id: shortId(item),
      issues: schemaIssuesText(issues),
    });
  }
  return invalid;
}

function shortId(item: unknown): string {
  const { id } = asRecord(item);
  return typeof id === 'string' || typeof id === 'number' ? String(id).slice(0, 8) : 'unknown';
}
