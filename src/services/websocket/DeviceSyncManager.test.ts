import { expect, test, vi } from 'vitest';

import { type BackendDeviceInfo, collectDeviceInfoForBackend } from '../device/deviceInfo';
import { DeviceSyncManager, stableStringify } from './DeviceSyncManager';
import { linkedScreen } from './testing/linkedScreen';

function setUp() {
  const { link, screen, sent } = linkedScreen();
  let info = collectDeviceInfoForBackend();
  const collect = vi.fn(() => info);
  const change = (part: Partial<BackendDeviceInfo>) => {
    info = { ...info, ...part };
  };
  const sync = new DeviceSyncManager(link, screen, collect);
  return { link, screen, sent, collect, change, sync, features: info.features };
}

test('sends the profile once, and again only when something that matters has changed', () => {
  const { sync, change, sent, features } = setUp();
  expect(sync.syncIfNeeded('first')).toBe(true);
  expect(sent).toMatchObject([{ type: 'tv_device_sync', data: { features } }]);
  change({ width: 5, collected_at: 'later', features: { ...features, reported_at: 'later' } });
  expect(sync.syncIfNeeded('window')).toBe(false);
  change({ model: 'another' });
  expect(sync.syncIfNeeded('model')).toBe(true);
  change({ features: { ...features, screenshot: !features.screenshot } });
  expect(sync.syncIfNeeded('feature')).toBe(true);
  expect(sent).toHaveLength(3);
});

test('what was not sent is tried again', () => {
  const { sync, link, screen, collect } = setUp();
  screen.canReport = false;
  expect(sync.syncIfNeeded('unknown')).toBe(false);
  expect(collect).not.toHaveBeenCalled();
  screen.canReport = true;
  collect.mockImplementationOnce(() => {
    throw new Error('no hardware');
  });
  expect(sync.syncIfNeeded('unreadable')).toBe(false);
  link.accepts = false;
  expect(sync.syncIfNeeded('refused')).toBe(false);
  link.accepts = true;
  expect(sync.syncIfNeeded('again')).toBe(true);
});

test('equal values give equal texts, whatever the order of their keys', () => {
  expect(stableStringify({ b: [1, { d: null, c: undefined }], a: 'x' })).toBe(
    stableStringify({ a: 'x', b: [1, { c: undefined, d: null }] }),
  );
  const texts = [undefined, null, 'undefined', ''].map((a) => stableStringify({ a }));
  expect(new Set(texts).size).toBe(4);
});
