import { beforeEach, expect, test } from 'vitest';

import { API_CONFIG } from '../../constants/apiConfig';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { HttpService } from '../http/httpService';
import type { Media } from '../media/Media';
import { MediaService } from './MediaService';
import { toMedia } from '../media/serverMedia';

const ADDRESS = `${API_CONFIG.apiBaseUrl}/api/media`;

let device: MemoryDevice;
let cached: Media[];
let service: MediaService;

beforeEach(() => {
  device = createMemoryDevice();
  cached = [];
  service = new MediaService(new HttpService(device.http, { token: 'token' }), {
    getCachedMediaList: async () => cached,
  });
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
  const { medias } = await service.getMedias();
  expect(medias).toEqual([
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
  const { medias } = await service.getMedias();
  const [media] = medias;
  expect(media).not.toHaveProperty('localPath');
  expect(media).not.toHaveProperty('isDownloaded');
});

test('without a network the stored playlist serves, whole, and none is not an empty one', async () => {
  const media: Media = { id: 'a', type: 'image', url: 'https://x/a.jpg' };
  cached = [media, { ...media, id: 'b', scheduleStart: '2999-01-01T00:00:00Z' }];
  device.server.isReachable = false;
  expect(await service.getMedias()).toEqual({ origin: 'cache', medias: cached });

  device.server.isReachable = true;
  for (const status of [200, 401, 500]) {
    device.server.answer(ADDRESS, { status, body: '<html>Entre no WiFi</html>' });
    expect(await service.getMedias()).toEqual({ origin: 'cache', medias: cached });
    const stored = cached;
    cached = [];
    await expect(service.getMedias()).rejects.toThrow();
    cached = stored;
  }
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
