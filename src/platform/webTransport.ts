import type { HttpTransport, Socket } from './transport';

/** For the headers, and again for the body. */
const LONGEST_WAIT_MS = 120_000;

/** HTTP through `fetch`; `reach` turns an address into the one to ask. */
export function createHttpTransport(reach: (address: string) => string): HttpTransport {
  return async (url, { signal, ...request } = {}) => {
    const abort = new AbortController();
    if (signal?.aborted) abort.abort();
    signal?.addEventListener('abort', () => abort.abort(), { once: true });

    const settle = async <T>(step: Promise<T>): Promise<T> => {
      const timer = setTimeout(() => abort.abort(), LONGEST_WAIT_MS);
      try {
        return await step;
      } catch (cause) {
        throw new Error(abort.signal.aborted ? 'Request aborted' : 'Network request failed', { cause });
      } finally {
        clearTimeout(timer);
      }
    };

    const response = await settle(fetch(reach(url), { ...request, signal: abort.signal }));
    const text = () => settle(response.text());
    return {
      ok: response.ok,
      status: response.status,
      statusText: response.statusText,
      headers: response.headers,
      text,
      json: async () => JSON.parse(await text()) as unknown,
    };
  };
}

/** A socket of the runtime's own `WebSocket`, which televisions and browsers both have. */
export function openWebSocket(url: string): Socket {
  const inner = new WebSocket(url);
  let isLetGo = false;
  const socket: Socket = {
    get readyState() {
      return inner.readyState;
    },
    onopen: null,
    onmessage: null,
    onerror: null,
    onclose: null,
    send: (text) => inner.send(text),
    close() {
      isLetGo = true;
      inner.close();
    },
  };
  inner.onopen = (event) => {
    // Closed while it was connecting, a television's socket opens all the same and would stay open.
    if (isLetGo) inner.close();
    else socket.onopen?.(event);
  };
  inner.onmessage = (event) => socket.onmessage?.(event);
  inner.onerror = (event) => socket.onerror?.(event);
  inner.onclose = (event) => socket.onclose?.(event);
  return socket;
}
