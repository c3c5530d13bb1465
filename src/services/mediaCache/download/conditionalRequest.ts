/** Asking a server for a file only if it has changed. Header names of answers are in lower case. */
import { withoutAbsent } from '../../../lib/withoutAbsent';

export interface HttpCacheMetadata {
  etag?: string;
  lastModified?: string;
  /** In milliseconds since the epoch. */
  cachedAt: number;
  urlHash: string;
}

export function buildConditionalHeaders(metadata: HttpCacheMetadata | undefined): Record<string, string> {
  return withoutAbsent({
    'If-None-Match': metadata?.etag,
    'If-Modified-Since': metadata?.lastModified,
  });
}

export function extractCacheMetadataFromHeaders(
  headers: Readonly<Record<string, string>>,
  urlHash: string,
): HttpCacheMetadata | null {
  const validators = withoutAbsent({
    etag: headers['etag'] || undefined,
    lastModified: headers['last-modified'] || undefined,
  });
  return Object.keys(validators).length > 0 ? { ...validators, cachedAt: Date.now(), urlHash } : null;
}

export const isNotModified = (status: number): boolean => status === 304;

/** Which revision of its object a piece is of, and how to ask for more of the same one only. */
export function readRevision(headers: Readonly<Record<string, string>>) {
  const { etag = '', 'last-modified': date = '', 'content-range': range = '' } = headers;
  // A weak tag stays when only single bytes change.
  const validator = etag.startsWith('"') ? etag : date;
  const total = /\/(\d+)$/.exec(range)?.[1];
  return {
    revision: `${validator} of ${total}`,
    total: total === undefined ? null : Number(total),
    condition: withoutAbsent({ 'If-Range': validator || undefined }),
  };
}
