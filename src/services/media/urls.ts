const VIDEO_EXTENSIONS = new Set(['mp4', 'webm', 'avi', 'mov', 'mkv', 'flv', 'm3u8']);

// The hosts of the storage that the server keeps its media in.
const FIREBASE_HOST_HINT = 'firebasestorage.googleapis.com';
const CLOUD_STORAGE_HOST = 'storage.googleapis.com';
/** What a signed address has in its query. */
const GCS_SIGNED_HINTS = ['X-Goog-Algorithm=', 'X-Goog-Signature=', 'GoogleAccessId=', 'Expires='];
const DEFAULT_BUCKET_DOMAINS = ['.appspot.com', '.firebasestorage.app'];

/**
 * Host and path of an address. A television takes milliseconds to parse one as a `URL`, and every refresh of the
 * playlist looks at all of them: the picture would stand still.
 */
const ADDRESS = /^[^?#]*?:\/\/([^/?#]*)([^?#]*)/;

/** What a media is, by its URL's extension: servers name types less reliably than files. */
export function inferTypeFromUrl(url: string | null | undefined): 'image' | 'video' {
  return VIDEO_EXTENSIONS.has(extensionOf(url ?? '')) ? 'video' : 'image';
}

/** In lower case. The whole path when it has none. */
export function extensionOf(url: string): string {
  const path = ADDRESS.exec(url)?.[2] ?? url.replace(/[?#].*/s, '');
  return path.slice(path.lastIndexOf('.') + 1).toLowerCase();
}

/**
 * The part of a media's URL that stays when the storage signs it anew or serves it from another host, so that the
 * same stored object counts as one file.
 */
export function extractUrlPath(url: string | null | undefined): string {
  if (!url) return '';
  const [, host = '', path] = ADDRESS.exec(url) ?? [];
  if (path === undefined) return url;
  return objectPath(host, path).replace(/(.)\/$/s, '$1') || '/';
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
