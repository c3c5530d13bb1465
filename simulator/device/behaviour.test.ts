/*
 * Runs one suite of storage, secret and file checks against two devices: one kept in memory, and
 * one reached through a WebSocket with a real folder behind it. Both factories return the same
 * Subject, so a test can't tell which one it holds, and a difference between them shows as a
 * failure under one name. A new device is made before each test and closed after it. For a
 * download, a test hands serve a function that answers requests, and passes the address it gets
 * back to the device's files.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';

import type { Files, KeyValueStore, SecureStore } from '../../src/platform';
import { DeviceChannel } from '../../src/platform/browser/DeviceChannel';
import { remoteFiles } from '../../src/platform/browser/remoteFiles';
import { remoteKeyValueStore, remoteSecureStore } from '../../src/platform/browser/remoteStores';
import { createMemoryDevice } from '../../src/platform/memory';
import type { ServedRequest, ServerAnswer } from '../../src/platform/memory/MemoryServer';
import { serveFile } from '../../src/platform/memory/serveFile';
import { openWebSocket } from '../../src/platform/openWebSocket';
import { DeviceProcess, deviceUpgrade } from '.';

interface Subject {
  storage: KeyValueStore;
  secureStorage: SecureStore;
  files: Files;
  /** The address of a server that answers so. */
  serve(answer: (request: ServedRequest) => ServerAnswer | Promise<ServerAnswer>): Promise<string>;
  close(): void;
}

/**
 * Nothing listens here: the answer is registered under one fixed address. Every call to serve
 * gives that same address, so a test has to be done with one answer before it serves the next.
 */
async function memory(): Promise<Subject> {
  const device = createMemoryDevice();
  const url = 'https://media.example/film.mp4';
  return {
    storage: device.storage,
    secureStorage: device.secureStorage,
    files: device.files,
    async serve(answer) {
      device.server.answer(url, answer);
      return url;
    },
    close: () => undefined,
  };
}

/** The whole way that a page's calls take: its adapters, a socket, the device process, a folder. */
async function simulator(): Promise<Subject> {
  vi.stubGlobal('WebSocket', WebSocket);
  // A folder with a random ending for each device, so that tests running side by side don't share
  // state. close removes it.
  const folder = mkdtempSync(path.join(tmpdir(), 'television-'));
  const device = new DeviceProcess({ folder });
  // This server has no handler for plain requests, only for upgrades. deviceUpgrade returns a
  // function that takes exactly the arguments of the event.
  const server = createServer().on('upgrade', deviceUpgrade(device));
  const port = await listen(server);
  const channel = new DeviceChannel(() => openWebSocket(`ws://127.0.0.1:${port}`));
  const media: Server[] = [];
  return {
    storage: remoteKeyValueStore(channel),
    secureStorage: remoteSecureStore(channel),
    files: remoteFiles(channel, device.facts),
    async serve(answer) {
      const mediaServer = createServer((request, response) => {
        // Node gives header names in lower case, which is why the answers below look up 'range'
        // and 'authorization'. A value may also be a list, and String joins it with commas.
        const headers = Object.fromEntries(
          Object.entries(request.headers).map(([name, value]) => [name, String(value)]),
        );
        // Lets an answer be a plain value or a promise. One that never settles leaves the request
        // open without even a status, which the timeout test relies on.
        void Promise.resolve(
          answer({ url: request.url ?? '', method: request.method ?? '', headers, body: undefined }),
        ).then(({ status = 200, headers: answered, body = '', breakAfter }) => {
          // The length is counted in bytes and always covers the whole body, even when breakAfter
          // cuts it short. That is how the client knows that something is missing. Headers of the
          // answer come last and may replace it.
          const bytes = Buffer.from(String(body));
          response.writeHead(status, { 'content-length': bytes.length, ...answered });
          // With 'new film' and breakAfter 3, 8 bytes are promised, 'new' is sent, and the
          // connection is destroyed 200 ms later. The pause gives the client time to take the
          // first bytes, which the test of a partial file expects to find on disk.
          if (breakAfter === undefined) response.end(bytes);
          else response.write(bytes.subarray(0, breakAfter), () => setTimeout(() => response.destroy(), 200));
        });
      });
      media.push(mediaServer);
      return `http://127.0.0.1:${await listen(mediaServer)}/film.mp4`;
    },
    // Closing a server only stops new connections, so the open ones are ended as well; a request
    // that is never answered would otherwise hold its server open. The folder goes last, after the
    // device that uses it.
    close() {
      device.close();
      for (const each of [server, ...media]) each.close().closeAllConnections();
      rmSync(folder, { recursive: true });
    },
  };
}

/**
 * Port 0 lets the system choose a free one. The number is known only once the server listens,
 * hence the wait before address().
 */
async function listen(server: Server): Promise<number> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

describe.each([
  ['memory', memory],
  ['simulator', simulator],
])('the device in the %s', (_, create) => {
  let device: Subject;
  let documents: string;
  // The tests append names straight to this address, so it has to end with a slash.
  beforeEach(async () => {
    device = await create();
    documents = device.files.documentDirectory ?? '';
  });
  afterEach(() => device.close());

  it('keeps texts under any key, in the order of the calls', async () => {
    const { storage } = device;
    // Keys that would go astray if they were used as file names unchanged: dots, a way out of the
    // folder, both kinds of slash, accents, a percent sign and a star.
    const keys = ['@quenvaris:auth', '.', '..', '../auth', 'a/b\\c', 'ação 50% *', 'A'.repeat(100)];
    for (const key of keys) await storage.set(key, `value of ${key}`);
    // The four calls start without waiting for one another, so 'order' ends as '2' only if the
    // device keeps to the order in which they were made.
    await Promise.all([
      storage.set('order', '1'),
      storage.set('order', '2'),
      storage.remove('.'),
      storage.set('.', ''),
    ]);

    expect((await storage.keys()).sort()).toEqual([...keys, 'order'].sort());
    expect(await storage.get('../auth')).toBe('value of ../auth');
    expect(await storage.get('order')).toBe('2');
    expect(await storage.get('.')).toBeNull();
    expect(await storage.get('missing')).toBeNull();
  });

  it('reads, writes and removes many texts at once', async () => {
    const { storage } = device;
    await storage.setMany(
      new Map([
        ['a', '1'],
        ['b', '2'],
        ['c', '3'],
      ]),
    );
    // A key that doesn't exist is no error here. In the answer of getMany an absent key has no
    // entry at all, rather than one with null.
    await storage.removeMany(['a', 'missing']);
    expect(await storage.getMany(['a', 'b', 'c'])).toEqual(
      new Map([
        ['b', '2'],
        ['c', '3'],
      ]),
    );
  });

  it('keeps secrets of at most 2048 bytes', async () => {
    const { secureStorage } = device;
    expect(await secureStorage.isAvailable()).toBe(true);
    // The limit counts bytes, not characters: 'é' takes two in UTF-8, so 1024 of them fill the
    // 2048 exactly and 1025 make 2050. The refused call must leave the earlier secret in place.
    await secureStorage.set('@quenvaris:token', 'é'.repeat(1024));
    await expect(secureStorage.set('@quenvaris:token', 'é'.repeat(1025))).rejects.toThrow();
    expect(await secureStorage.get('@quenvaris:token')).toBe('é'.repeat(1024));
    await secureStorage.delete('@quenvaris:token');
    // Deleting what is already gone must succeed quietly.
    await secureStorage.delete('@quenvaris:token');
    expect(await secureStorage.get('@quenvaris:token')).toBeNull();
  });

  it('reads and writes files', async () => {
    const { files } = device;
    // Addresses are percent-encoded, while list gives the plain name: '%20' here comes back as a
    // space below.
    const file = `${documents}state/São%20Paulo.json`;
    // Writing doesn't create the folder. makeDirectory does, with its missing parents, and it
    // accepts a folder that already exists, as the second call shows.
    await expect(files.writeText(file, 'too early')).rejects.toThrow('ENOENT');
    await files.makeDirectory(`${documents}state/deeper/`);
    await files.makeDirectory(`${documents}state/`);
    await files.writeText(file, 'olá');

    expect(await files.readText(file)).toBe('olá');
    expect(await files.readBase64(file)).toBe('b2zDoQ==');
    // The text is 4 bytes long, since 'á' takes two. From position 1 only 3 are left, and asking
    // for 100 gives those 3 instead of failing.
    expect(await files.readBase64(file, { position: 1, length: 100 })).toBe('bMOh');
    expect((await files.list(`${documents}state`)).sort()).toEqual(['São Paulo.json', 'deeper']);
    expect(await files.info(file, { md5: true })).toEqual({
      exists: true,
      isDirectory: false,
      size: 4,
      modificationTime: expect.closeTo(Date.now() / 1000, -1) as number,
      md5: 'ab11fa17ff3337a200cb2714dbc2318c',
    });
    expect(await files.sha256(file)).toBe('9b186e077c7c6d044f5789d76e6d8070a5b0aaa902ebc608bc34170722dba903');
    // Asking about a missing file is a normal question with an answer, whereas reading or listing
    // one rejects.
    expect(await files.info(`${documents}missing`)).toEqual({ exists: false });
    await expect(files.readText(`${documents}missing`)).rejects.toThrow('ENOENT');
    await expect(files.list(`${documents}missing`)).rejects.toThrow('ENOENT');
  });

  it('moves a file over another, and deletes folders with what they hold', async () => {
    const { files } = device;
    await files.makeDirectory(`${documents}a/b`);
    await files.writeText(`${documents}a/b/new`, 'new');
    await files.writeText(`${documents}old`, 'old');
    await files.move(`${documents}a/b/new`, `${documents}old`);
    expect(await files.readText(`${documents}old`)).toBe('new');
    expect(await files.list(`${documents}a/b`)).toEqual([]);
    await expect(files.move(`${documents}a/b/new`, `${documents}old`)).rejects.toThrow('ENOENT');
    // A file onto a folder, a folder onto a file, and a folder into itself. Each is refused, and
    // the listing afterwards shows that both entries are still there.
    for (const [from, to] of [
      ['old', 'a'],
      ['a', 'old'],
      ['a', 'a/b/a'],
    ]) {
      await expect(files.move(`${documents}${from}`, `${documents}${to}`)).rejects.toThrow();
    }
    expect((await files.list(documents)).sort()).toEqual(['a', 'old']);

    await files.delete(`${documents}a`);
    await files.delete(`${documents}a`);
    expect(await files.list(documents)).toEqual(['old']);
  });

  it('replaces a file only with a complete download', async () => {
    const { files } = device;
    const to = `${documents}film.mp4`;
    await files.writeText(to, 'old');
    const progress = vi.fn();

    // A refusal by the server resolves with its status; only a broken transfer rejects. Neither
    // may touch the old file, and the listing shows that no temporary file stays behind.
    const refused = await device.serve(() => ({ status: 404, body: 'no such film' }));
    expect((await files.download({ url: refused, to })).status).toBe(404);
    const broken = await device.serve(() => ({ body: 'new film', breakAfter: 3 }));
    await expect(files.download({ url: broken, to })).rejects.toThrow('Network request failed');
    expect(await files.readText(to)).toBe('old');
    expect(await files.list(documents)).toEqual(['film.mp4']);

    // Sends the Authorization header back as the body, so the stored file proves that the header
    // arrived. 'Bearer x' is 8 bytes, hence the final progress of 8 out of 8.
    const url = await device.serve(({ headers }) => ({
      headers: { ETag: '"7"' },
      body: headers['authorization'],
    }));
    const result = await files.download({
      url,
      to,
      headers: { Authorization: 'Bearer x' },
      md5: true,
      onProgress: progress,
    });
    const md5 = '3298eeddff20e4a604e0c0ca5cf2f493';
    expect(result).toMatchObject({ status: 200, headers: { etag: '"7"' }, md5 });
    expect(await files.readText(to)).toBe('Bearer x');
    expect(progress).toHaveBeenLastCalledWith(8, 8);
  });

  it('continues a partial file', async () => {
    const { files } = device;
    const to = `${documents}song.part`;
    const film = 'one two three';
    // Without a Range header the answer breaks off after 'one ', 4 bytes. The next download asks
    // for 'bytes=4-' and gets the other 9 as 'bytes 4-12/13'.
    const url = await device.serve(({ headers }) => {
      const start = Number(/^bytes=(\d+)-$/.exec(headers['range'] ?? '')?.[1] ?? 0);
      if (start === 0) return { body: film, breakAfter: 4 };
      return { status: 206, headers: { 'Content-Range': `bytes ${start}-12/13` }, body: film.slice(start) };
    });
    await expect(files.download({ url, to, resume: true })).rejects.toThrow('Network request failed');
    expect(await files.readText(to)).toBe('one ');
    expect((await files.download({ url, to, resume: true })).status).toBe(206);
    expect(await files.readText(to)).toBe(film);

    // This server ignores the Range header and sends everything with status 200. The body must
    // then replace the 13 bytes already held, not follow them.
    const whole = await device.serve(() => ({ body: 'another' }));
    await files.download({ url: whole, to, resume: true });
    expect(await files.readText(to)).toBe('another');
  });

  it('fetches a piece, and its rest only when the file is still the same', async () => {
    const { files } = device;
    const to = `${documents}song.part`;
    const url = await device.serve(serveFile('one two three', { etag: '"2"' }));
    // Each round first cuts the file down to 'o' and then resumes from byte 1. With the current
    // tag the server sends the remaining 12 bytes as 206; with an old one it sends the whole file
    // as 200. The file must end up the same either way.
    for (const [known, status] of [
      ['"2"', 206],
      ['"1"', 200],
    ] as const) {
      const piece = await files.download({ url, to, headers: { Range: 'bytes=0-0' } });
      expect(piece).toMatchObject({ status: 206, headers: { etag: '"2"', 'content-range': 'bytes 0-0/13' } });
      expect(await files.readText(to)).toBe('o');
      const rest = await files.download({ url, to, resume: true, headers: { 'If-Range': known } });
      expect(rest.status).toBe(status);
      expect(await files.readText(to)).toBe('one two three');
    }
  });

  it('ends a download that stands still or is aborted', async () => {
    const { files } = device;
    const to = `${documents}film.mp4`;
    // Never answers, so both downloads below are still waiting for the first header when they end.
    const url = await device.serve(() => new Promise(() => undefined));
    await expect(files.download({ url, to, idleTimeoutMs: 50 })).rejects.toThrow(
      'DOWNLOAD_TIMEOUT: 50ms exceeded',
    );
    const abort = new AbortController();
    const download = files.download({ url, to, signal: abort.signal });
    abort.abort();
    await expect(download).rejects.toThrow('aborted');
    expect(await files.info(to)).toEqual({ exists: false });
  });
});
