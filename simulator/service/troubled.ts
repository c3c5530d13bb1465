import { ConnectionRefused, failure } from './answers';
import type { Conditions } from './conditions';

/** A slow line brings 32 KB a second. */
const SLOW_PIECE = 8192;
const SLOW_PAUSE_MS = 250;

const PORTAL = `<!doctype html>
<html><head><title>Wi-Fi da loja</title></head>
<body><form action="/login"><input name="cpf"><button>Conectar</button></form></body></html>`;

/** What the trouble makes of the answer that would bring a whole file, or a stretch of it. */
export function troubled(
  request: Request,
  whole: Response,
  bytes: Buffer,
  trouble: Conditions['mediaTrouble'],
): Response {
  const url = new URL(request.url);
  switch (trouble) {
    case 'none':
      return whole;
    case '403':
    case '404':
    case '503':
      return failure(Number(trouble));
    case 'portal':
      return new Response(PORTAL, { headers: { 'content-type': 'text/html; charset=utf-8' } });
    case 'redirect':
      if (url.searchParams.has('desvio')) return whole;
      url.searchParams.set('desvio', '1');
      // Relative, since the simulator serves this host under another name.
      return new Response(null, {
        status: 302,
        headers: { location: url.pathname.slice(url.pathname.lastIndexOf('/') + 1) + url.search },
      });
    case 'slow':
      return whole.body ? new Response(slowly(whole.body), whole) : whole;
    case 'cut':
    case 'stall':
    case 'short':
      // Whoever asks for the rest gets it, or no screen would ever have the file.
      if (whole.status !== 200) return whole;
      // On a connection that stays open, the other end would wait for what was announced.
      whole.headers.set('connection', 'close');
      return new Response(half(bytes, trouble), whole);
  }
}

/** The first half of a file, under the length of the whole. */
function half(bytes: Buffer, end: 'cut' | 'stall' | 'short'): ReadableStream<Uint8Array> {
  return new ReadableStream({
    start: (controller) => controller.enqueue(new Uint8Array(bytes.subarray(0, bytes.length / 2))),
    // Called when the half has been taken.
    pull(controller) {
      if (end === 'stall') return new Promise(() => undefined);
      if (end === 'cut') controller.error(new ConnectionRefused());
      else controller.close();
      return undefined;
    },
  });
}

function slowly(body: ReadableStream<Uint8Array>): ReadableStream<Uint8Array> {
  return body.pipeThrough(
    new TransformStream({
      async transform(chunk, controller) {
        for (let at = 0; at < chunk.length; at += SLOW_PIECE) {
          await new Promise((resolve) => setTimeout(resolve, SLOW_PAUSE_MS));
          controller.enqueue(chunk.subarray(at, at + SLOW_PIECE));
        }
      },
    }),
  );
}
