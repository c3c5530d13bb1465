/*
 * Runs MediaService against a memory device whose server gives scripted answers. A real
 * HttpService sits between the two, so the tests cover the token that both objects hold, and also
 * how failures are worded and read. Everything is rebuilt before each test, because a refused
 * token changes the state of the service and of the client.
 */
import { beforeEach, expect, test } from 'vitest';

import { API_CONFIG } from '../../constants/apiConfig';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { HttpService } from '../http/httpService';
import type { Media } from './Media';
import { MediaService } from './MediaService';

const ADDRESS = `${API_CONFIG.apiBaseUrl}/api/media`;

let device: MemoryDevice;
let http: HttpService;
let cached: Media[];
let service: MediaService;

beforeEach(() => {
  device = createMemoryDevice();
  http = new HttpService(device.http);
  cached = [];
  // The function reads `cached` when it is called, so a test can assign another list after the
  // service has been built.
  service = new MediaService(http, { getCachedMediaList: async () => cached });
  // Without a token getMedias gives an empty list and asks no server.
  service.setAuthToken('token');
});

test('every item becomes a media that the player can rely on, whatever the server left out or got wrong', async () => {
  device.server.answer(ADDRESS, {
    body: [
      { id: 42, title: 'Clip', type: 'image', url: 'https://x/a.MP4?v=1', isActive: null },
      {
        id: 'b',
        url: 'https://x/b.jpg',
        displayDuration: null,
        duration: '15',
        isActive: true,
        expiresAt: null,
      },
      { title: 'Sem id', type: 'text', displayDuration: 'x', duration: 15 },
      { id: 'd', url: 7, scheduleDays: 'mon', metadata: { optimization: { md5: null, versionTs: 'v1' } } },
      'not an item',
    ],
  });
  // The first address ends in .MP4, which outweighs the type 'image'. In the second item a null
  // displayDuration counts as not given and takes the 15 of duration; in the third 'x' was given,
  // though unreadable, so nothing is filled in. There the title also stands in for the id.
  expect(await service.getMedias()).toEqual([
    { id: '42', title: 'Clip', type: 'video', url: 'https://x/a.MP4?v=1', isActive: false },
    {
      id: 'b',
      title: '',
      type: 'image',
      url: 'https://x/b.jpg',
      displayDuration: 15,
      duration: 15,
      isActive: true,
      expiresAt: null,
    },
    { id: 'Sem id', title: 'Sem id', type: 'image', duration: 15, isActive: false },
    { id: 'd', title: '', type: 'image', isActive: false, metadata: { optimization: { versionTs: 'v1' } } },
    { id: '', title: '', type: 'image', isActive: false },
  ]);
});

test('no file of the device becomes a media because the server says so', async () => {
  device.server.answer(ADDRESS, {
    body: [{ id: 'a', localPath: 'file:///data/secret', isDownloaded: true }],
  });
  const [media] = await service.getMedias();
  // The schema of the server's fields doesn't name these two, and unnamed fields are dropped.
  expect(media).not.toHaveProperty('localPath');
  expect(media).not.toHaveProperty('isDownloaded');
});

test('without a network the stored playlist serves, and without one the caller keeps what it has', async () => {
  device.server.isReachable = false;
  await expect(service.getMedias()).rejects.toThrow('Falha na sincronização de mídias: ');
  const media: Media = { id: 'a', type: 'image', url: 'https://x/a.jpg' };
  // The second one is inactive, so only the first comes back.
  cached = [media, { ...media, id: 'b', isActive: false }];
  expect(await service.getMedias()).toEqual([media]);
});

test.each([
  [401, 'Invalid token', 'Falha de autenticação na sincronização de mídias: HTTP 401', false],
  [403, 'Token type not allowed', 'Falha na sincronização de mídias: HTTP 403', true],
  [500, 'oops', 'Falha na sincronização de mídias: HTTP 500', true],
])('after a %i with "%s" the token is kept or given up', async (status, body, message, isKept) => {
  device.server.answer(ADDRESS, { status, body });
  await expect(service.getMedias()).rejects.toThrow(message);
  device.server.answer(ADDRESS, { body: [{ id: 'a' }] });
  // A second request shows what became of the token: one item if it was kept, an empty list
  // without any request if it was given up.
  expect(await service.getMedias()).toHaveLength(isKept ? 1 : 0);
});

test('the late refusal of an old token leaves the new one in use', async () => {
  device.server.answer(ADDRESS, () => {
    // Runs while the request with the old token is still under way.
    service.setAuthToken('new token');
    return { status: 401 };
  });
  await expect(service.getMedias()).rejects.toThrow('autenticação');
  expect(http.getAuthToken()).toBe('new token');
});
