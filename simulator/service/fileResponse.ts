import { createHash } from 'node:crypto';
import path from 'node:path';

const TYPES = new Map([
  ['.apk', 'application/vnd.android.package-archive'],
  ['.css', 'text/css; charset=utf-8'],
  ['.html', 'text/html; charset=utf-8'],
  ['.ico', 'image/x-icon'],
  ['.jpg', 'image/jpeg'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.json', 'application/json'],
  ['.map', 'application/json'],
  ['.mp4', 'video/mp4'],
  ['.png', 'image/png'],
  ['.svg', 'image/svg+xml'],
  ['.ttf', 'font/ttf'],
  ['.woff2', 'font/woff2'],
]);

/** Answers with a file, or with the stretch of it or the "not modified" that the request asks for. */
export function fileResponse(name: string, bytes: Buffer, request: Request, modifiedAt?: Date): Response {
  const etag = `"${createHash('sha1').update(bytes).digest('hex')}"`;
  const headers = {
    'accept-ranges': 'bytes',
    'content-type': TYPES.get(path.extname(name)) ?? 'application/octet-stream',
    etag,
    ...(modifiedAt && { 'last-modified': modifiedAt.toUTCString() }),
  };
  if (isKnown(request.headers, etag, modifiedAt)) return new Response(null, { status: 304, headers });

  const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get('range') ?? '');
  if (!range) return whole(bytes, { headers });
  const start = Number(range[1]);
  const end = Math.min(range[2] ? Number(range[2]) : Infinity, bytes.length - 1);
  if (start > end) {
    return new Response(null, {
      status: 416,
      headers: { ...headers, 'content-range': `bytes */${bytes.length}` },
    });
  }
  return whole(bytes.subarray(start, end + 1), {
    status: 206,
    headers: { ...headers, 'content-range': `bytes ${start}-${end}/${bytes.length}` },
  });
}

/** Whether the asker has this version already. The tag counts more than the date, which knows only seconds. */
function isKnown(asked: Headers, etag: string, modifiedAt: Date | undefined): boolean {
  const tag = asked.get('if-none-match');
  if (tag !== null) return tag === etag;
  const date = Date.parse(asked.get('if-modified-since') ?? '');
  return modifiedAt !== undefined && date >= modifiedAt.getTime();
}

/** Tells its length: without it nobody knows how far a download is. */
function whole(bytes: Buffer, { status = 200, headers }: { status?: number; headers: object }): Response {
  return new Response(new Uint8Array(bytes), {
    status,
    headers: { ...headers, 'content-length': String(bytes.length) },
  });
}
