import { beforeEach, expect, test } from 'vitest';

import { API_CONFIG } from '../../constants/apiConfig';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { HttpService } from '../http/httpService';
import { MediaService } from './MediaService';
import { toMedia } from '../media/serverMedia';

const ADDRESS = `${API_CONFIG.apiBaseUrl}/api/media`;

let device: MemoryDevice;
let service: MediaService;

beforeEach(() => {
  device = createMemoryDevice();
  service = new MediaService(new HttpService(device.http, { token: 'token' }));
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
        thumbnail_url: 'https://x/small.jpg',
      },
      { title: 'Sem id', type: 'text', displayDuration: 'x', duration: 15 },
      { id: 'd', url: 7, scheduleDays: 'mon', metadata: { optimization: { md5: null, versionTs: 'v1' } } },
      'not an item',
    ],
  });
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
      thumbnail_url: 'https://x/small.jpg',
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
  expect(media).not.toHaveProperty('localPath');
  expect(media).not.toHaveProperty('isDownloaded');
});

test('no answer, or that of a portal, is no empty playlist', async () => {
  device.server.isReachable = false;
  await expect(service.getMedias()).rejects.toThrow();
  device.server.isReachable = true;
  device.server.answer(ADDRESS, { status: 200, body: '<html>Entre no WiFi</html>' });
  await expect(service.getMedias()).rejects.toThrow();
});

test('a refusal or an error of the server’s is told', async () => {
  for (const status of [401, 403, 500]) {
    device.server.answer(ADDRESS, { status, body: { detail: 'no' } });
    await expect(service.getMedias()).rejects.toThrow(`HTTP ${status}`);
  }
});

test('an item of a pushed list has a title and a duration under whichever name the server gives them', () => {
  const item = { id: 'a', name: 'Clip', url: 'https://x/a.mp4', displayDuration: 9 };
  expect(toMedia(item)).toEqual({
    id: 'a',
    type: 'video',
    title: 'Clip',
    url: item.url,
    duration: 9,
    displayDuration: 9,
  });
  expect(toMedia({ name: 'Sem id' })).toBeNull();
});
