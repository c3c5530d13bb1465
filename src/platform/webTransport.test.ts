import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterAll, beforeAll, expect, it } from 'vitest';

import { createHttpTransport } from './webTransport';

let server: Server;
let origin: string;
beforeAll(async () => {
  server = createServer((request, response) => {
    response.writeHead(request.url === '/refuse' ? 429 : 200, { 'Retry-After': '7', 'content-length': 9 });
    response.flushHeaders();
    if (request.url === '/break') setTimeout(() => response.destroy(), 20);
    else if (request.url !== '/hang') response.end('{"a": 12}');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close().closeAllConnections());

it('answers for every status, and says in its errors whether the network or the caller ended a request', async () => {
  const send = createHttpTransport((address) => address.replace('https://api.example', origin));
  const refused = await send('https://api.example/refuse');
  expect([refused.ok, refused.status, refused.headers.get('retry-after')]).toEqual([false, 429, '7']);
  expect(await refused.json()).toEqual({ a: 12 });

  const broken = await send('https://api.example/break');
  await expect(broken.text()).rejects.toThrow('Network request failed');
  await expect(send('http://127.0.0.1:1/')).rejects.toThrow('Network request failed');

  const abort = new AbortController();
  const hanging = await send('https://api.example/hang', { signal: abort.signal });
  const body = expect(hanging.text()).rejects.toThrow('aborted');
  abort.abort();
  await body;
  await expect(send('https://api.example/', { signal: abort.signal })).rejects.toThrow('aborted');
});
