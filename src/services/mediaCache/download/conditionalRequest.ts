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
