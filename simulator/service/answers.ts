import { STATUS_CODES } from 'node:http';

/** Nobody listens, or no longer. */
export class ConnectionRefused extends Error {
  override readonly message = 'Network request failed';
}

/** An answer of the server, whose text a screen repeats in its errors. */
export function json(
  status: number,
  body: unknown,
  headers: Readonly<Record<string, string>> = {},
): Response {
  return new Response(JSON.stringify(body), {
    status,
    statusText: STATUS_CODES[status] ?? '',
    headers: { 'content-type': 'application/json', ...headers },
  });
}

export function failure(
  status: number,
  detail: unknown = STATUS_CODES[status],
  headers?: Readonly<Record<string, string>>,
): Response {
  return json(status, { detail }, headers);
}

/** The service may also say so in the body alone, beside the empty data that its contract asks for. */
export function failureInBody(): Response {
  const data = { hasMore: false, limit: 100, media: [], page: 1, total: 0 };
  return json(200, { success: false, message: 'Internal error', data });
}

/** The body as it came; undefined when it isn't JSON. */
export async function readJson(request: Request): Promise<unknown> {
  try {
    return (await request.json()) as unknown;
  } catch {
    // The caller's schema refuses it.
    return undefined;
  }
}

/** The path that was asked for; null when it can't be decoded. */
export function decodedPath(request: Request): string | null {
  try {
    return decodeURIComponent(new URL(request.url).pathname);
  } catch {
    // A stray "%".
    return null;
  }
}
