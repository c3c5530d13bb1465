import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { afterEach, beforeEach, expect, it } from 'vitest';

import { DeviceProcess, serveDeviceFile } from '.';
import { DeviceFolder } from './DeviceFolder';

let home: string;
let folder: string;
beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'developer-'));
  folder = path.join(home, 'television');
  writeFileSync(path.join(home, 'private'), 'private');
});
afterEach(() => rmSync(home, { recursive: true }));

it('finds what lies in the documents, the cache and on the USB sticks', () => {
  const device = new DeviceFolder(folder);
  expect(device.resolve('file:///documents/media/a%20b.mp4')).toBe(
    path.join(folder, 'documents/media/a b.mp4'),
  );
  expect(device.resolve('/usb/STICK/100%.jpg')).toBe(path.join(folder, 'usb/STICK/100%.jpg'));
  expect(device.resolve('file:///cache/')).toBe(path.join(folder, 'cache'));
});

it('refuses every path that leads elsewhere', () => {
  const device = new DeviceFolder(folder);
  mkdirSync(path.join(folder, 'television-2'));
  symlinkSync(home, path.join(folder, 'documents/home'));
  symlinkSync(path.join(home, 'not-there-yet'), path.join(folder, 'documents/dangling'));
  for (const address of [
    'file:///documents/../../private',
    'file:///documents/%2e%2e/%2e%2e/private',
    'file:///documents/..%2f..%2fprivate',
    '/usb/../../private',
    'file:///documents/home/private',
    'file:///documents/home/new/file',
    'file:///documents/dangling',
    'file:///storage/@quenvaris%3Aauth',
    'file:///secrets/token',
    'file:///',
    'file://server/documents/a',
    'https://api.quenvaris.com/documents/a',
    'documents/a',
    '',
  ]) {
    expect(() => device.resolve(address), address).toThrow();
  }
});

it('runs a page’s calls only inside the folder, and serves it nothing else', async () => {
  const device = new DeviceProcess({ folder });
  const answers: unknown[] = [];
  const page = device.connect((message) => answers.push(message));
  await page.handle({ id: 1, call: 'files.delete', args: ['file:///documents/../../private'] });
  await page.handle({ id: 2, call: 'files.writeText', args: ['file:///documents/a.txt', 7] });
  await page.handle({ id: 3, call: 'constructor', args: [] });
  await page.handle({
    id: 4,
    call: 'RemoteAdbModule.execShell',
    args: [`rm ${path.join(home, 'private')}`, 1000],
  });
  page.close();
  device.close();

  expect(answers).toEqual([
    { id: 1, error: expect.stringContaining('Outside') as string },
    { id: 2, error: expect.any(String) as string },
    { id: 3, error: expect.any(String) as string },
    { id: 4, result: expect.objectContaining({ success: false, exitCode: 127 }) as object },
  ]);
  expect(readFileSync(path.join(home, 'private'), 'utf8')).toBe('private');

  writeFileSync(path.join(folder, 'documents', 'a.txt'), 'hello');
  const ask = (address: string) => serveDeviceFile(device, new Request(`http://localhost/files/${address}`));
  expect(await ask('documents/a.txt').text()).toBe('hello');
  expect(ask('documents/..%2f..%2fprivate').status).toBe(404);
  expect(ask('secrets/token').status).toBe(404);
});
