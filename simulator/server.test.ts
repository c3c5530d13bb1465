import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { afterAll, beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';

import { startSimulator, type Simulator } from './server';

const folder = mkdtempSync(path.join(tmpdir(), 'simulator-'));
let simulator: Simulator;

beforeAll(async () => {
  writeFileSync(path.join(folder, 'index.html'), '<html><head></head><body>player</body></html>');
  writeFileSync(path.join(folder, 'app.js'), 'play()');
  simulator = await startSimulator({ port: 0, folder: path.join(folder, 'tv'), pageFolder: folder });
});

afterAll(async () => {
  await simulator.close();
  rmSync(folder, { recursive: true });
});

/** As a browser sends it: `fetch` would not let a test choose the host, nor leave ".." in a path. */
function get(
  target: string,
  headers: Record<string, string> = {},
): Promise<{ status?: number; body: string }> {
  const { hostname, port } = new URL(simulator.address);
  return new Promise((resolve, reject) => {
    const sent = request({ hostname, port, path: target, headers }, (response) => {
      let body = '';
      response.on('data', (chunk) => (body += String(chunk)));
      response.on('end', () =>
        resolve({ ...(response.statusCode && { status: response.statusCode }), body }),
      );
    });
    sent.on('error', reject).end();
  });
}

function openSocket(address: string, origin?: string): Promise<'open' | 'refused'> {
  const socket = new WebSocket(new URL(address, simulator.address.replace('http', 'ws')), {
    ...(origin && { origin }),
  });
  return new Promise((resolve) => {
    socket.on('open', () => {
      socket.close();
      resolve('open');
    });
    socket.on('error', () => resolve('refused'));
  });
}

it('serves the player, which reads first which television it is on', async () => {
  const page = await get('/');
  expect(page.status).toBe(200);
  expect(page.body).toMatch(/<head><script>.*simulatedDevice.*<\/script><\/head><body>player/);
  expect((await get('/app.js')).body).toBe('play()');
  expect((await get(`/${'..%2f'.repeat(20)}etc/passwd`)).status).toBe(404);
});

it('plays the service at its public names', async () => {
  const { body } = await get('/host/api.quenvaris.com/api/server/time');
  expect(JSON.parse(body)).toMatchObject({ timezone: 'UTC' });
  const upload = await fetch(
    new URL('/host/api.quenvaris.com/api/metrics/tv/unpaired/logs/batch', simulator.address),
    { method: 'POST', body: JSON.stringify({ logs: ['one', 'two'] }) },
  );
  expect(await upload.json()).toMatchObject({ success: true, stored: 2 });
  const picture = await fetch(new URL('/host/media.quenvaris.com/media/horario.jpg', simulator.address), {
    headers: { range: 'bytes=10-19' },
  });
  expect(picture.status).toBe(206);
  expect(await picture.arrayBuffer()).toHaveProperty('byteLength', 10);
  expect(await openSocket('/host/api.quenvaris.com/ws')).toBe('open');

  simulator.standIn.conditions.reachability = 'refuse';
  await expect(get('/host/api.quenvaris.com/api/server/time')).rejects.toThrow();
  expect(await openSocket('/host/api.quenvaris.com/ws')).toBe('refused');
  simulator.standIn.recover();
});

it.each([
  ['a page of another site', { origin: 'https://example.com' }],
  ['another page of this machine', { origin: 'http://localhost:1' }],
  ['a foreign name that leads here', { host: 'example.com' }],
])('refuses %s', async (_, headers) => {
  expect((await get('/dashboard/state', headers)).status).toBe(403);
});

it('lets only its own pages open sockets', async () => {
  const own = new URL(simulator.address).origin;
  for (const address of ['/device', '/host/api.quenvaris.com/ws']) {
    expect(await openSocket(address, own)).toBe('open');
    expect(await openSocket(address, 'https://example.com')).toBe('refused');
  }
});
