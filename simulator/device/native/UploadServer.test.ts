import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { request } from 'node:http';
import os from 'node:os';
import path from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { DeviceFolder } from '../DeviceFolder';
import { UploadServer } from './UploadServer';

const JSON_TYPE = { 'content-type': 'application/json' };
const FILE = { 'x-file-name': 'p%C3%A3o%ZZ.png', 'x-file-type': 'image/png' };
const CODE = '{"code":"abc-234"}';

let folder: string;
let server: UploadServer;
let address: string;
const received = vi.fn();
const attempts = vi.fn();

beforeEach(async () => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'uploads-'));
  server = new UploadServer(new DeviceFolder(folder));
  received.mockReset();
  attempts.mockReset();
  server.subscribe((each) => {
    if (each.event === 'localUploadReceived') received(each.payload);
    else {
      attempts(each.payload.code);
      server.resolveAuth(each.payload.ticket, { ok: true, attemptsLeft: 2, reason: null });
    }
  });
  const { host, port } = await server.start();
  address = `http://${host}:${port}`;
});

afterEach(async () => {
  await server.stop();
  rmSync(folder, { recursive: true });
});

const storedFiles = () => readdirSync(path.join(folder, 'cache', 'uploads'));

interface Sending {
  headers?: Record<string, string>;
  body?: string | Buffer;
  /** Another address of this machine is another phone. */
  from?: string;
}

/** The answer's status, or 0 when the connection breaks. */
function post(to: string, { headers = {}, body = '', from = '127.0.0.1' }: Sending): Promise<number> {
  return new Promise((resolve) => {
    const sending = request(address + to, { method: 'POST', headers, localAddress: from }, (response) => {
      response.resume();
      resolve(response.statusCode ?? 0);
    });
    sending.on('error', () => resolve(0));
    sending.end(body);
  });
}

async function letIn(): Promise<void> {
  await post('/auth', { headers: JSON_TYPE, body: CODE });
  server.setUploadAuthorized(true);
}

test.each<[string, string, Record<string, string>]>([
  ['a form of another website', '/auth', { 'content-type': 'text/plain' }],
  ['a script of another website', '/auth', { ...JSON_TYPE, origin: 'http://elsewhere.example' }],
  ['a website whose name leads here', '/auth', { ...JSON_TYPE, host: 'elsewhere.example' }],
  ['a file without its headers', '/upload', { 'x-file-name': 'a' }],
  ['a file of another website', '/upload', { ...FILE, origin: 'null' }],
])('refuses %s', async (_, to, headers) => {
  await letIn();
  attempts.mockReset();
  expect(await post(to, { headers, body: CODE })).toBeGreaterThanOrEqual(400);
  expect(attempts).not.toHaveBeenCalled();
  expect(received).not.toHaveBeenCalled();
});

test('takes one file, from the phone whose code was accepted, whatever its name', async () => {
  const file = { headers: FILE, body: 'picture' };
  expect(await post('/upload', file)).toBe(403);
  await letIn();
  expect(await post('/upload', { ...file, from: '127.0.0.2' })).toBe(403);
  expect(await post('/upload', file)).toBe(200);
  expect(await post('/upload', file)).toBe(403);
  expect(received).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ declaredName: FILE['x-file-name'], size: 7 }),
  );
  // The next session begins with a code.
  address = `http://127.0.0.1:${(await server.start()).port}`;
  server.setUploadAuthorized(true);
  expect(await post('/upload', file)).toBe(403);
});

test('refuses what is too large for the television, and says so while it is still coming', async () => {
  await letIn();
  server.setMaxUploadBytes(1000);
  const body = Buffer.alloc(5_000_000);
  expect(await post('/upload', { headers: { ...FILE, 'transfer-encoding': 'chunked' }, body })).toBe(413);
  expect(storedFiles()).toEqual([]);
});

test('a phone that was cut off can try again while its old connection still hangs', async () => {
  await letIn();
  const hanging = request(`${address}/upload`, {
    method: 'POST',
    headers: { ...FILE, 'content-length': '1000' },
  });
  hanging.on('error', () => undefined);
  hanging.write('half');
  await vi.waitFor(() => expect(storedFiles()).toHaveLength(1));
  expect(await post('/upload', { headers: FILE, body: 'whole' })).toBe(200);
  expect(storedFiles()).toHaveLength(1);
});

test('a phone hears the verdict that has ended the session', async () => {
  const other = new UploadServer(new DeviceFolder(folder));
  other.subscribe(({ event, payload }) => {
    if (event !== 'localUploadAuthAttempt') return;
    void other.stop();
    other.resolveAuth(payload.ticket, { ok: false, attemptsLeft: 0, reason: 'expired' });
  });
  const { host, port } = await other.start();
  const answer = await fetch(`http://${host}:${port}/auth`, {
    method: 'POST',
    headers: JSON_TYPE,
    body: CODE,
  });
  expect(await answer.json()).toMatchObject({ reason: 'expired' });
});
