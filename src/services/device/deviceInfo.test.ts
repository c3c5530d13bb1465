import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { current as tv } from '../../platform/current';
import { appSignature } from './appSignature';
import {
  collectBasicDeviceInfo,
  collectDeviceInfoForBackend,
  collectDeviceInfoForBackendAsync,
  collectStorageInfo,
} from './deviceInfo';

const NOW = '2026-03-01T12:00:00.000Z';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(NOW) });
  tv.reset();
});

afterEach(() => {
  vi.useRealTimers();
});

describe('what the server is told of the device', () => {
  it('has its fields in the order and the naming that the server reads', () => {
    tv.nativeServices.provided.AppHeartbeat = {};
    expect(JSON.stringify(collectDeviceInfoForBackend(), null, 1)).toMatchInlineSnapshot(`
      "{
       "platform": "tv",
       "width": 1920,
       "height": 1080,
       "orientation": "landscape",
       "model": "Test TV",
       "brand": "Memory",
       "osVersion": "12",
       "appVersion": "1.0.0",
       "deviceType": "tv",
       "deviceName": "Test TV",
       "platform_id": "0123456789abcdef",
       "os_build_fingerprint": "memory/test/tv:12/1:user/release-keys",
       "os_build_id": "TEST.1",
       "collected_at": "2026-03-01T12:00:00.000Z",
       "channel": "production",
       "appVariant": null,
       "versionCode": 1,
       "features": {
        "audio_control": true,
        "price_table": true,
        "video_playback": true,
        "image_display": true,
        "orientation": true,
        "screenshot": false,
        "native_key_interception": false,
        "usb_media": false,
        "native_app_update": false,
        "remote_terminal": false,
        "local_media_upload": false,
        "native_watchdog": true,
        "radio": true,
        "narrationSync": true,
        "app_version": "1.0.0",
        "native_app_version": "1.0.0",
        "runtime_version": "1.0.0",
        "reported_at": "2026-03-01T12:00:00.000Z"
       }
      }"
    `);
  });

  it('carries the signature once that is known', async () => {
    expect(collectDeviceInfoForBackend()).not.toHaveProperty('signatureHash');
    vi.spyOn(appSignature, 'getAppSignatureSync').mockReturnValue('ab12');
    expect(collectDeviceInfoForBackend()).toHaveProperty('signatureHash', 'ab12');
  });

  it.each([
    ['12', 12],
    ['12-beta', 12],
    ['0', undefined],
    ['', undefined],
    ['v3', undefined],
    [null, undefined],
  ])('takes the build version %j for the version code %s', (nativeBuild, versionCode) => {
    tv.build.nativeBuild = nativeBuild;
    expect(collectDeviceInfoForBackend().versionCode).toBe(versionCode);
  });

  it('adds the installation time and a lasting bind in its full form, and does without a bind', async () => {
    tv.random.available = false;
    expect(await collectDeviceInfoForBackendAsync()).not.toHaveProperty('device_bind');
    tv.random.available = true;

    const first = await collectDeviceInfoForBackendAsync();
    expect(first.app_installation_time).toBe(Date.parse('2024-01-01T00:00:00Z'));
    expect(first.device_bind).toMatch(/^[0-9a-f]{64}$/);
    expect((await collectDeviceInfoForBackendAsync()).device_bind).toBe(first.device_bind);
  });

  it.each([
    [
      { width: 1079.6, height: 1920 },
      { width: 1080, height: 1920, orientation: 'portrait' },
    ],
    [
      { width: 1000, height: 1000 },
      { width: 1000, height: 1000, orientation: 'portrait' },
    ],
    [
      { width: 1920, height: 1080 },
      { width: 1920, height: 1080, orientation: 'landscape' },
    ],
  ])('describes the window %j', (size, described) => {
    tv.display.resize(size);
    expect(collectBasicDeviceInfo()).toEqual({ platform: 'tv', ...described });
  });
});

describe('the disk space', () => {
  const GIGABYTE = 1024 ** 3;

  it.each([
    { total: 32 * GIGABYTE, free: 8 * GIGABYTE, percentage: 75 },
    { total: 3, free: 2, percentage: 33.33 },
    { total: 0, free: 0, percentage: 0 },
  ])('is $percentage % used with $free of $total bytes free', async ({ total, free, percentage }) => {
    vi.spyOn(tv.files, 'totalSpace').mockResolvedValue(total);
    vi.spyOn(tv.files, 'freeSpace').mockResolvedValue(free);
    expect(await collectStorageInfo()).toEqual({
      totalSpace: total,
      freeSpace: free,
      usedSpace: total - free,
      usedPercentage: percentage,
    });
  });

  it('is all zeros when the device can not tell', async () => {
    tv.files.fail('totalSpace');
    expect(await collectStorageInfo()).toEqual({
      totalSpace: 0,
      freeSpace: 0,
      usedSpace: 0,
      usedPercentage: 0,
    });
  });
});
