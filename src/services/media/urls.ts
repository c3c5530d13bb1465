import { ACCOUNT_KINDS, type MediaKind } from './formats';

// The hosts of the storage that the server keeps its media in.
const FIREBASE_HOST_HINT = 'firebasestorage.googleapis.com';
const CLOUD_STORAGE_HOST = 'storage.googleapis.com';
/** What a signed address has in its query. */
const GCS_SIGNED_HINTS = ['X-Goog-Algorithm=', 'X-Goog-Signature=', 'GoogleAccessId=', 'Expires='];
const DEFAULT_BUCKET_DOMAINS = ['.appspot.com', '.firebasestorage.app'];
/** One object has many addresses there: each of these hosts serves it, and a query only lets somebody in. */
const OWN_STORAGE =
  /(^|\.)(media\.quenvaris\.com|(firebase)?storage\.googleapis\.com|cloudfront\.net)(:\d+)?$/i;
/** What any storage signs an address with, for a while. */
const SIGNATURE = /^(x-goog-|x-amz-|(token|expires|signature|policy|key-pair-id|googleaccessid)=)/i;

/**
 * Host, path and query of an address. A television takes milliseconds to parse one as a `URL`, and every refresh of the
 * playlist looks at all of them: the picture would stand still.
 */
const ADDRESS = /^[^?#]*?:\/\/([^/?#]*)([^?#]*)(?:\?([^#]*))?/;

/**
 * What a media is, by its URL's extension: servers name types less reliably than files. Where that tells nothing, the
 * first of the names counts that does, such as "video/mp4".
 */
export function inferTypeFromUrl(
  url: string | null | undefined,
  ...names: readonly (string | undefined)[]
): MediaKind {
  const kind = ACCOUNT_KINDS.get(extensionOf(url ?? ''));
  if (kind) return kind;
  const telling = names.find((name = '') => /^(image|video)\b/i.test(name));
  return /^video/i.test(telling ?? '') ? 'video' : 'image';
}

/** In lower case. The whole path when it has none. */
export function extensionOf(url: string): string {
  const path = ADDRESS.exec(url)?.[2] ?? url.replace(/[?#].*/s, '');
  return path.slice(path.lastIndexOf('.') + 1).toLowerCase();
}

/**
 * The path of a media's URL, which stays when the storage signs it anew or the service moves to another host: the same
 * stored object counts as one file.
 */
export function extractUrlPath(url: string | null | undefined): string {
  if (!url) return '';
  const [, host = '', path] = ADDRESS.exec(url) ?? [];
  return path === undefined ? url : objectPath(host, path).replace(/(.)\/$/s, '$1') || '/';
}

/** The same for what may lie on somebody else's server, where another host or query can lead to another file. */
export function extractForeignPath(url: string): string {
  const [, host = '', , query = ''] = ADDRESS.exec(url) ?? [];
  const path = extractUrlPath(url);
  return host === '' || OWN_STORAGE.test(host) ? path : host.toLowerCase() + path + withoutSignature(query);
}

/** Of a query; empty when nothing else is in it. */
export function withoutSignature(query: string): string {
  const rest = query.split('&').filter((parameter) => parameter !== '' && !SIGNATURE.test(parameter));
  return rest.length > 0 ? `?${rest.join('&')}` : '';
}

/** Whether two URLs lead to the same stored object. */
export function urlsAreEquivalent(a: string | null | undefined, b: string | null | undefined): boolean {
  if (a && b) return a === b || extractUrlPath(a) === extractUrlPath(b);
  return (a ?? null) === (b ?? null);
}

/** Whether the storage would refuse the URL: it gives its objects only for a token or a signature. */
export function isProbablyUnauthorizedFirebaseUrl(url: string): boolean {
  return (
    url.includes(FIREBASE_HOST_HINT) &&
    /[?&]alt=media/.test(url) &&
    !/[?&]token=/.test(url) &&
    !GCS_SIGNED_HINTS.some((hint) => url.includes(hint))
  );
}

function objectPath(host: string, path: string): string {
  try {
    const object = /\/o\/(.+)/.exec(path)?.[1];
    if (object !== undefined) return decodeURIComponent(object).replace(/^\/?/, '/');
    const [, bucket = '', ...segments] = path.split('/');
    const isInBucket = host.toLowerCase() === CLOUD_STORAGE_HOST && segments.length > 0 && isDefault(bucket);
    return decodeURIComponent(isInBucket ? `/${segments.join('/')}` : path);
  } catch {
    // A broken escape.
    return path;
  }
}

function isDefault(bucket: string): boolean {
  return DEFAULT_BUCKET_DOMAINS.some((domain) => bucket.includes(domain));
}
