import type { ServedRequest, ServerAnswer } from './MemoryServer';

interface Serving {
  /** Names the file's revision. Without one a server can't tell whether it has changed. */
  etag?: string;
  type?: string;
  /** Each connection is lost after so many bytes. */
  breakAfter?: number | undefined;
  /** After so many of them nobody gets through any more. */
  connections?: number;
}

/** Answers as a web server does for a file: with a piece of it when asked, and not at all when it hasn't changed. */
export function serveFile(
  content: string | Uint8Array,
  { etag, type, breakAfter, connections = Infinity }: Serving = {},
) {
  const bytes = Buffer.from(content);
  const known = { ...(etag && { ETag: etag }), ...(type && { 'Content-Type': type }) };
  let left = connections;
  return ({ headers }: ServedRequest): ServerAnswer => {
    if (left-- <= 0) throw new Error('Network request failed');
    if (etag && headers['if-none-match'] === etag) return { status: 304 };
    const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(headers['range'] ?? '') ?? [];
    const isPiece = from !== undefined && (headers['if-range'] ?? etag) === etag;
    const start = isPiece ? Number(from) : 0;
    if (isPiece && start >= bytes.length) return { status: 416 };
    const body = bytes.subarray(start, isPiece && to ? Number(to) + 1 : undefined);
    const range = `bytes ${start}-${start + body.length - 1}/${bytes.length}`;
    return {
      status: isPiece ? 206 : 200,
      headers: { ...known, ...(isPiece && { 'Content-Range': range }) },
      body,
      ...(breakAfter !== undefined && breakAfter < body.length && { breakAfter }),
    };
  };
}
