/*
 * Checks how sticks are listed and scanned, how their files are named and addressed, and how
 * pictures of films are made and kept. Each test gets a fresh memory device. provide() puts a
 * native USB service on it and builds the storage service over that, while the thumbnail service
 * works on the device's files and video frames. Time is faked, so that a film that hangs can be
 * waited out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { USBStorageModule } from '../../platform';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { configureDegradationSource } from '../supervision/degradationPolicy';
import { dedupeDevices, isActiveDeviceAffected, removeDeviceByPath } from './usbDevicePolicy';
import { fileAddressOf, generateMediaId, toUSBMediaFile, type USBMediaFile } from './usbMediaTypes';
import { USBStorageServiceClass } from './usbStorageService';
import { USBThumbnailServiceClass } from './usbThumbnailService';

/**
 * The dot in the mount path is on purpose: hidden names are looked for below the mount path only,
 * so files on this stick still count.
 */
const STICK = { path: '/mnt/.usb', label: 'Loja' };

let device: MemoryDevice;

beforeEach(() => {
  vi.useFakeTimers();
  device = createMemoryDevice();
});

afterEach(() => {
  // The source is set for the whole module, so safe mode would otherwise stay on for the tests
  // that follow.
  configureDegradationSource(null);
  vi.useRealTimers();
});

test('a file keeps its id, and its address leads to it whatever its name', () => {
  // The last path hashes to -2147483648, whose absolute value no longer fits 32 bits. JavaScript
  // numbers hold it, so the id is 'zik0zk' and has no minus sign.
  expect(['abc', '', 'polygenelubricants'].map(generateMediaId)).toEqual(['22ci', '0', 'zik0zk']);
  // An unescaped "#" or "?" would end the pathname early, and a bare "%" would break the decoding.
  // The halves of a pair further down would make encodeURI throw, so each becomes the replacement
  // character, while a whole pair is encoded as it is.
  for (const path of ['/usb/Oferta #1.jpg', '/usb/50% off?.jpg', '/usb/Água.jpg']) {
    expect(decodeURIComponent(new URL(fileAddressOf(path)).pathname)).toBe(path);
  }
  // It can't be reached, and must not keep the others away.
  expect(['\uD83Ca\uDF55.jpg', '🍕.jpg'].map(fileAddressOf)).toEqual([
    'file://%EF%BF%BDa%EF%BF%BD.jpg',
    'file://%F0%9F%8D%95.jpg',
  ]);
});

test('the list of sticks names each once, and knows whose end matters', () => {
  const other = { path: '/b', label: '' };
  // The path alone decides. The first entry wins, so the label 'again' is dropped.
  expect(dedupeDevices([STICK, other, { ...STICK, label: 'again' }])).toEqual([STICK, other]);
  expect(removeDeviceByPath([STICK], STICK.path)).toEqual({ devices: [], isUSBConnected: false });
  expect(removeDeviceByPath([STICK], '/b')).toEqual({ devices: [STICK], isUSBConnected: true });
  // The stick at '/b' has gone in all four cases; what differs is which one was chosen or read
  // last.
  const affected = (selectedDevicePath: string | null, lastUSBPath: string | null) =>
    isActiveDeviceAffected({ unmountedPath: '/b', selectedDevicePath, lastUSBPath });
  expect([affected('/b', null), affected(null, '/b'), affected('/a', '/a'), affected(null, null)]).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

/**
 * Has to fill the device before the service is built, because the constructor looks for the module
 * once. Whatever is given in change replaces the working default.
 */
function provide(change: Partial<USBStorageModule> = {}): USBStorageServiceClass {
  device.nativeServices.provided.USBStorageModule = {
    getConnectedUSBs: async () => [STICK],
    listMediaFiles: async (path) => [
      { path: `${path}/a.jpg`, filename: 'a.jpg', type: 'image', size: 1, lastModified: 1, extension: 'jpg' },
    ],
    checkPath: async () => ({ exists: true, isDirectory: true, isReadable: true }),
    checkStoragePermission: async () => ({ granted: true, sdkVersion: 31, canRequest: true }),
    requestStoragePermission: async () => ({ granted: true, status: 'granted' }),
    ...change,
  };
  return new USBStorageServiceClass(device.nativeServices);
}

test('a package without the whole service has no sticks', async () => {
  const services = [new USBStorageServiceClass(device.nativeServices)];
  // Typed as a plain object, since the type of the module would not let a required method be
  // undefined.
  const incomplete: object = { checkPath: undefined };
  services.push(provide(incomplete));
  for (const service of services) {
    expect(service.isModuleAvailable()).toBe(false);
    expect(await service.getConnectedDevicesWithRetry()).toEqual([]);
    expect(await service.ensureStoragePermission()).toBe(false);
    expect((await service.scanDevice(STICK)).errors).toEqual(['USB module not available']);
    // Even without a module, listening gives back a function that can be called.
    service.onUSBMounted(() => undefined)();
  }
});

const fails = async () => Promise.reject(new Error('EIO'));
const refused = async () => ({ granted: false, sdkVersion: 31, canRequest: false });

// Columns: the case, what differs from a working stick, how many files are found, and which errors
// are told. A refused permission is told but does not end the scan, so its file is still found.
test.each<[string, Partial<USBStorageModule>, number, string[]]>([
  ['can be read', {}, 1, []],
  [
    'may not be read by its permission',
    { checkStoragePermission: refused },
    1,
    ['Storage permission not granted'],
  ],
  [
    'has gone',
    {
      checkStoragePermission: refused,
      // The permission is refused here too, yet only the path is complained of: an unreachable
      // stick replaces the earlier errors.
      checkPath: async () => ({ exists: false, isDirectory: false, isReadable: false }),
    },
    0,
    ['USB path not accessible'],
  ],
  ['breaks while it is listed', { listMediaFiles: fails }, 0, ['EIO']],
])('a stick that %s', async (_, change, count, errors) => {
  const { medias, errors: told } = await provide(change).scanDevice(STICK);
  expect([medias.length, told]).toEqual([count, errors]);
});

test('in safe mode a scan asks the television nothing', async () => {
  configureDegradationSource(() => true);
  const checkStoragePermission = vi.fn(refused);
  const { errors } = await provide({ checkStoragePermission }).scanDevice(STICK);
  expect(errors).toEqual(['USB scan suprimido: app em modo degradado']);
  expect(checkStoragePermission).not.toHaveBeenCalled();
});

test('no answer is no word of a stick that has gone', async () => {
  const service = provide({ getConnectedUSBs: fails, checkPath: fails });
  // Null and an empty list differ: null must not be taken for the removal of the sticks.
  // getConnectedDevices() gives that difference up.
  expect(await service.findDevices()).toBeNull();
  expect(await service.checkPath('/a')).toBeNull();
  expect(await service.getConnectedDevices()).toEqual([]);
});

/**
 * Another lastModified makes it a replaced file under the same path, and so with the same id.
 */
const film = (name: string, lastModified = 1): USBMediaFile =>
  toUSBMediaFile({
    path: `/usb/${name}`,
    filename: name,
    type: 'video',
    size: 7,
    lastModified,
    extension: 'mp4',
  });

test('a film has one picture, also after a restart, until it is replaced', async () => {
  const first = await new USBThumbnailServiceClass(device).generateThumbnail(film('a #1.mp4'));
  expect(device.videoFrames.asked).toEqual(['file:///usb/a%20%231.mp4']);
  device = device.restart();
  const service = new USBThumbnailServiceClass(device);
  // Lets the new service learn which pictures are already in the folder, so that no frame has to
  // be asked for again.
  await service.initialize();
  expect(await service.generateThumbnail(film('a #1.mp4'))).toBe(first);
  expect(device.videoFrames.asked).toEqual([]);

  const second = await service.generateThumbnail(film('a #1.mp4', 2));
  expect(second).not.toBe(first);
  // The picture of the replaced film is deleted, or each replacement would leave a file behind.
  expect((await device.files.info(first ?? '')).exists).toBe(false);
  expect((await device.files.info(second ?? '')).exists).toBe(true);
});

test('a film that hangs holds the others up for ten seconds, and their folder stays small', async () => {
  const service = new USBThumbnailServiceClass(device);
  device.videoFrames.hang('frame', { only: /bad/ });
  const films = Array.from({ length: 250 }, (_, index) => film(`${index}.mp4`));
  // Not awaited yet: the batch can't end before the clock has been moved past the film that hangs.
  const batch = service.generateThumbnailsBatch([film('bad.mp4'), ...films]);
  await vi.advanceTimersByTimeAsync(10_000);
  // The batch takes 200 films at most, and the one that hangs uses up a place: 200 - 1 = 199
  // pictures.
  expect((await batch).size).toBe(199);
  // The remaining 51 films bring the pictures made to 250, of which the folder keeps 200.
  await service.generateThumbnailsBatch(films.slice(199));
  expect(await device.files.list(`${device.files.cacheDirectory}usb_thumbnails/`)).toHaveLength(200);
});
