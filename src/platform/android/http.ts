import type { HttpResponse, HttpTransport } from '../transport';

/** For the whole answer; the platform alone would wait for ever. */
const LONGEST_WAIT_MS = 120_000;

/**
 * HTTP through `XMLHttpRequest`: the `fetch` of a television passes a body that broke off, or whose request was
 * aborted, for a whole one.
 */
export const androidHttp: HttpTransport = (url, { method = 'GET', headers = {}, body, signal } = {}) =>
  new Promise((resolve, reject) => {
    if (signal?.aborted) throw new Error('Request aborted');
    const request = new XMLHttpRequest();
    const abort = () => request.abort();
    signal?.addEventListener('abort', abort);
    request.onload = () => resolve(toResponse(request));
    request.onerror = () => reject(new Error('Network request failed'));
    request.onabort = () => reject(new Error('Request aborted'));
    request.ontimeout = () => reject(new Error('Request aborted: it took too long'));
    request.onloadend = () => signal?.removeEventListener('abort', abort);

    request.open(method, url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.timeout = LONGEST_WAIT_MS;
    request.send(body ?? null);
  });

function toResponse(request: XMLHttpRequest): HttpResponse {
  const { status, responseText } = request;
  return {
    ok: status >= 200 && status < 300,
    status,
    // Televisions don't tell it.
    statusText: request.statusText || '',
    headers: { get: (name) => request.getResponseHeader(name) },
    text: async () => responseText,
    json: async () => JSON.parse(responseText) as unknown,
  };
}
