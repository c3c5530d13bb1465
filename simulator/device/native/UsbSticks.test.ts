import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { DeviceFolder } from '../DeviceFolder';
import { UsbSticks } from './UsbSticks';

let folder: string;
let sticks: UsbSticks;

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'sticks-'));
  sticks = new UsbSticks(new DeviceFolder(folder));
});

afterEach(() => {
  sticks.close();
  rmSync(folder, { recursive: true });
});

test('a stick that was pulled keeps its files, and comes back under another path', async () => {
  const told = vi.fn();
  sticks.subscribe(told);
  expect(sticks.plug('DO MAC')).toBe(true);
  const names = async (stick: string) => (await sticks.mediaFiles(stick)).map(({ filename }) => filename);
  const before = await names('/usb/DO MAC');
  expect(before).toEqual(expect.arrayContaining(['uva.jpg', '._uva.jpg']));
  await vi.waitUntil(() => told.mock.calls.length === 1);

  expect(sticks.pull('DO MAC')).toBe(true);
  expect([sticks.connected(), sticks.pull('DO MAC'), sticks.plug('../cache')]).toEqual([[], false, false]);
  await vi.waitUntil(() => told.mock.calls.length === 2);
  sticks.plug('DO MAC', true);
  expect(sticks.connected()).toEqual([{ path: '/usb/DO MAC@2', label: 'DO MAC' }]);
  expect(await names('/usb/DO MAC@2')).toEqual(before);
  await vi.waitUntil(() => told.mock.calls.length === 3);
  expect(told.mock.calls).toEqual([
    ['USB_MOUNTED', { path: '/usb/DO MAC' }],
    ['USB_UNMOUNTED', { path: '/usb/DO MAC' }],
    ['USB_MOUNTED', { path: '/usb/DO MAC@2' }],
  ]);
});
