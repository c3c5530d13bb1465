import { createHash } from 'node:crypto';
import { createReadStream, statSync } from 'node:fs';
import path from 'node:path';
import { Readable } from 'node:stream';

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
  ['.wav', 'audio/wav'],
  ['.webm', 'video/webm'],
  ['.webp', 'image/webp'],
  ['.woff2', 'font/woff2'],
]);

interface Content {
  size: number;
  etag: string;
  /** From one byte to before another. */
  read: (start: number, end: number) => BodyInit | null;
}

/** Answers with a file, or with the stretch of it or the "not modified" that the request asks for. */
export function fileResponse(name: string, bytes: Buffer, request: Request, modifiedAt?: Date): Response {
  const etag = `"${createHash('sha1').update(bytes).digest('hex')}"`;
  const read = (start: number, end: number) => new Uint8Array(bytes.subarray(start, end));
  return respond(name, { size: bytes.length, etag, read }, request, modifiedAt);
}

/** The same from the disk, of which nothing is read that nobody has asked for. */
export function storedFileResponse(file: string, request: Request): Response {
  const stats = statSync(file);
  if (!stats.isFile()) throw new Error(`No file: '${file}'`);
  const { size, mtimeMs, ino } = stats;
  const read = (start: number, end: number) =>
    start < end ? (Readable.toWeb(createReadStream(file, { start, end: end - 1 })) as ReadableStream) : null;
  return respond(file, { size, etag: `"${ino}-${size}-${mtimeMs}"`, read }, request);
}

function respond(name: string, { size, etag, read }: Content, request: Request, modifiedAt?: Date): Response {
  const headers = {
    'accept-ranges': 'bytes',
    'content-type': TYPES.get(path.extname(name)) ?? 'application/octet-stream',
    etag,
    ...(modifiedAt && { 'last-modified': modifiedAt.toUTCString() }),
  };
  if (isKnown(request.headers, etag, modifiedAt)) return new Response(null, { status: 304, headers });

  const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get('range') ?? '');
  const start = range ? Number(range[1]) : 0;
  const end = Math.min(range?.[2] ? Number(range[2]) + 1 : Infinity, size);
  if (range && start >= end) {
    return new Response(null, { status: 416, headers: { ...headers, 'content-range': `bytes */${size}` } });
  }
  return new Response(read(start, end), {
    status: range ? 206 : 200,
    headers: {
      ...headers,
      // Without it nobody knows how far a download is.
      'content-length': String(end - start),
      ...(range && { 'content-range': `bytes ${start}-${end - 1}/${size}` }),
    },
  });
}

/** Whether the asker has this version already. The tag counts more than the date, which knows only seconds. */
function isKnown(asked: Headers, etag: string, modifiedAt: Date | undefined): boolean {
  const tag = asked.get('if-none-match');
  if (tag !== null) return tag === etag;
  const date = Date.parse(asked.get('if-modified-since') ?? '');
  return modifiedAt !== undefined && date >= modifiedAt.getTime();
}
