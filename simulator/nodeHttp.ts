import type { IncomingMessage, ServerResponse } from 'node:http';

const LOCAL_NAMES = ['127.0.0.1', 'localhost', '[::1]'];

/**
 * Whether a request comes from this machine's own pages or programs. Any web page can make a browser send requests
 * here, also under a name of its own that leads here; the browser then says so in "Origin" or in "Host".
 */
export function isLocal({ headers }: IncomingMessage): boolean {
  const address = `http://${headers.host}`;
  if (!URL.canParse(address) || !LOCAL_NAMES.includes(new URL(address).hostname)) return false;
  return headers.origin === undefined || headers.origin === address;
}

export async function toRequest(incoming: IncomingMessage): Promise<Request> {
  const { method = 'GET', url = '/', headers } = incoming;
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk as Buffer);
  const hasBody = !['GET', 'HEAD'].includes(method);
  return new Request(`http://${headers.host}${url}`, {
    method,
    headers: Object.entries(headers).map(([name, value]) => [name, String(value)] as [string, string]),
    ...(hasBody && { body: Buffer.concat(chunks) }),
  });
}

/** Sends the answer as it comes, so that it can also come slowly, in part or not at all. */
export async function reply(response: Response, outgoing: ServerResponse): Promise<void> {
  outgoing.writeHead(response.status, Object.fromEntries(response.headers));
  if (!response.body) return void outgoing.end();
  const reader = response.body.getReader();
  // A page that goes away doesn't wait for the rest.
  outgoing.on('close', () => void reader.cancel().catch(() => undefined));
  for (let next = await reader.read(); next.value; next = await reader.read()) {
    await new Promise((resolve) => outgoing.write(next.value, resolve));
  }
  outgoing.end();
}
