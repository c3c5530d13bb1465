import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

import { Window } from 'happy-dom';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

import { androidHttp } from './android/http';
import { pageHttp } from './browser/http';
import { openWebSocket } from './openWebSocket';
import type { Socket } from './transport';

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

describe.each([
  ['browser', pageHttp],
  ['television', androidHttp],
])('HTTP of a %s', (_, send) => {
  beforeEach(() => {
    const { XMLHttpRequest } = new Window({ url: origin });
    vi.stubGlobal('XMLHttpRequest', XMLHttpRequest);
  });

  it('answers for every status', async () => {
    const refused = await send(`${origin}/refuse`);
    expect([refused.ok, refused.status, refused.headers.get('retry-after')]).toEqual([false, 429, '7']);
    expect(await refused.json()).toEqual({ a: 12 });
  });

  it('says in its errors whether the network or the caller ended a request', async () => {
    const read = async (path: string, signal?: AbortSignal) =>
      (await send(origin + path, { ...(signal && { signal }) })).text();
    await expect(read('/break')).rejects.toThrow('Network request failed');
    await expect(send('http://127.0.0.1:1/')).rejects.toThrow('Network request failed');

    const abort = new AbortController();
    const hanging = expect(read('/hang', abort.signal)).rejects.toThrow('aborted');
    setTimeout(() => abort.abort(), 50);
    await hanging;
    await expect(read('/', abort.signal)).rejects.toThrow('aborted');
  });
});

it('closes a connection that opens although it was let go, as those of televisions do', () => {
  const inner = { close: vi.fn(), onopen: (_event: unknown) => {} };
  vi.stubGlobal('WebSocket', function open() {
    return inner;
  });
  const socket: Socket = openWebSocket('wss://api.example/ws');
  socket.onopen = vi.fn();
  socket.close();
  inner.onopen({});
  expect(inner.close).toHaveBeenCalledTimes(2);
  expect(socket.onopen).not.toHaveBeenCalled();
});

it('tells with an error why a connection failed, which televisions only say with its end', () => {
  const inner = { onerror: (_event: unknown) => {}, onclose: (_event: unknown) => {} };
  vi.stubGlobal('WebSocket', function open() {
    return inner;
  });
  const socket: Socket = openWebSocket('wss://api.example/ws');
  const told: unknown[] = [];
  socket.onerror = (event) => told.push(event);
  socket.onclose = ({ code }) => told.push(code);
  inner.onerror({ type: 'error' });
  inner.onclose({ code: 1006, reason: 'Unable to resolve host' });
  expect(told).toEqual([{ type: 'error', message: 'Unable to resolve host' }, 1006]);
});
