import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';

import { holdFolder } from './holdFolder';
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
  const page = await get('/player');
  expect(page.status).toBe(200);
  expect(page.body).toMatch(/<head><script>.*simulatedDevice.*<\/script><\/head><body>player/s);
  expect((await get('/app.js')).body).toBe('play()');
  expect((await get(`/${'..%2f'.repeat(20)}etc/passwd`)).status).toBe(404);
});

it('plays the service at its public names', async () => {
  const { body } = await get('/host/api.quenvaris.com/api/server/time');
  expect(JSON.parse(body)).toMatchObject({ timestamp: expect.any(Number) as number });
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

const post = (target: string, body: BodyInit, headers = {}) =>
  fetch(new URL(target, simulator.address), { method: 'POST', body, headers });

it('offers each package under a number of its own, and says how it goes', async () => {
  const order = async (details: object) =>
    (await (await post('/dashboard/updates/orders', JSON.stringify(details))).json()) as unknown;
  const state = async () => JSON.parse((await get('/dashboard/updates/state')).body) as unknown;
  expect(await order({ order: 'logic', start: 'works' })).toEqual({ done: true });
  expect(await state()).toMatchObject({ logicOffer: expect.stringContaining('1.0.1: oferecida') as string });

  const { standIn } = simulator;
  const offers: unknown[] = [];
  standIn.screens.issueCode('tv_of-the-offers');
  const screen = standIn.connect({
    send: (text) => offers.push(JSON.parse(text)),
    close: () => undefined,
    drop: () => undefined,
  });
  screen.screen = standIn.screens.find('tv_of-the-offers');
  for (const _ of [1, 2]) await order({ order: 'package', installMethod: 'silent', fault: 'digest' });
  expect(offers).toMatchObject([{ data: { versionCode: 2 } }, { data: { versionCode: 3 } }]);
  screen.receive(
    JSON.stringify({
      type: 'native_update_status',
      data: { phase: 'failed', version: '1.3.0', detail: 'MD5' },
    }),
  );
  expect(await state()).toMatchObject({ packageOffers: [expect.stringContaining('1.3.0 falhou: MD5')] });
  screen.end();
});

it('takes the picture that a screen sends, and shows it', async () => {
  const { standIn } = simulator;
  const { value: code } = standIn.screens.issueCode('tv_of-the-picture');
  const token = standIn.pair(code)?.pairing?.result?.accessToken;
  const form = new FormData();
  form.append('image_base64', Buffer.from('a picture').toString('base64'));
  const path = '/host/api.quenvaris.com/api/tvs/tv_of-the-picture/screenshot/upload-base64';
  expect((await post(path, form)).status).toBe(401);
  const { image_url } = (await (await post(path, form, { authorization: `Bearer ${token}` })).json()) as {
    image_url: string;
  };
  expect((await get(image_url.replace('https:/', '/host'))).body).toBe('a picture');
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

it('ends only the conversation of a page that talks nonsense, be it long and full of accents', async () => {
  const page = new WebSocket(new URL('/device', simulator.address.replace('http', 'ws')));
  page.on('open', () => page.send(JSON.stringify('ação'.repeat(50))));
  expect(await new Promise((resolve) => page.on('close', resolve))).toBe(1008);
});

it('refuses a folder that another simulator plays, but not one whose simulator was killed', async () => {
  const options = { port: 0, folder: path.join(folder, 'tv'), pageFolder: folder };
  await expect(startSimulator(options)).rejects.toThrow('another one plays');

  const sockets = mkdtempSync(path.join(folder, 'sockets-'));
  vi.stubEnv('TMPDIR', sockets);
  const release = await holdFolder(folder);
  const [socket = ''] = readdirSync(sockets);
  release();
  writeFileSync(path.join(sockets, socket), 'what a killed simulator leaves');
  (await holdFolder(folder))();
  vi.unstubAllEnvs();
});

it('tells when somebody deletes the disk', async () => {
  const disk = path.join(folder, 'lost');
  const onDiskLost = vi.fn();
  const other = await startSimulator({ port: 0, folder: disk, pageFolder: folder, onDiskLost });
  rmSync(disk, { recursive: true });
  await vi.waitFor(() => expect(onDiskLost).toHaveBeenCalled());
  await other.close();
});
