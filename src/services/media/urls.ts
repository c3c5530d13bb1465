const VIDEO_EXTENSIONS = new Set(['mp4', 'webm', 'avi', 'mov', 'mkv', 'flv', 'm3u8']);

const CLOUD_STORAGE_HOST = 'storage.googleapis.com';
const DEFAULT_BUCKET_DOMAINS = ['.appspot.com', '.firebasestorage.app'];

/** What a media is, by its URL's extension: servers name types less reliably than files. */
export function inferTypeFromUrl(url: string | null | undefined): 'image' | 'video' {
  if (!url) return 'image';
  const path = URL.canParse(url) ? new URL(url).pathname : (url.split(/[?#]/)[0] ?? '');
  return VIDEO_EXTENSIONS.has(path.slice(path.lastIndexOf('.') + 1).toLowerCase()) ? 'video' : 'image';
}

/**
 * The part of a media's URL that stays when the storage signs it anew or serves it from another host, so that the
 * same stored object counts as one file.
 */
export function extractUrlPath(url: string | null | undefined): string {
  if (!url) return '';
  const path = objectPath(url) ?? pathByText(url);
  if (path === null) return url;
  return path.length > 1 && path.endsWith('/') ? path.slice(0, -1) : path;
}

/** Null for a text that isn't an absolute URL or has a broken escape. */
function objectPath(text: string): string | null {
  try {
    const { host, pathname } = new URL(text);
    const object = /\/o\/(.+)/.exec(pathname)?.[1];
    if (object !== undefined) {
      const decoded = decodeURIComponent(object);
      return decoded.startsWith('/') ? decoded : `/${decoded}`;
    }
    const [, bucket = '', ...segments] = pathname.split('/');
    if (host === CLOUD_STORAGE_HOST && segments.length > 0 && isDefaultBucket(bucket)) {
      return decodeURIComponent(`/${segments.join('/')}`);
    }
    return decodeURIComponent(pathname);
  } catch {
    return null;
  }
}

function isDefaultBucket(bucket: string): boolean {
  return DEFAULT_BUCKET_DOMAINS.some((domain) => bucket.includes(domain));
}

/** The same by looking at the characters alone; null when there is no address in the text. */
function pathByText(text: string): string | null {
  const rest = /https?:\/\/[^/]+(.+)/.exec(text.split('?')[0] ?? '')?.[1];
  if (rest === undefined) return null;
  try {
    return decodeURIComponent(rest);
  } catch {
    return rest;
  }
}
