import { beforeEach, expect, test, vi } from 'vitest';

import type { TVKeyEventModule } from '../../platform';
import { current as device } from '../../platform/current';
import { keyBlocking, listenToKeyEvents } from './tvKeyEvents';

const blockKey = vi.fn(async () => undefined);

beforeEach(() => {
  device.nativeServices.provided.TVKeyEventModule = {
    blockKey,
  } as Partial<TVKeyEventModule> as TVKeyEventModule;
});

const tell = (keyName: string, action: 'down' | 'up') =>
  device.nativeServices.emit('onTVKeyEvent', { keyName, keyCode: 0, action, isBlocked: false });

test.each([
  [{}, ['select down', 'settings down']],
  [{ filterKeys: ['select'] }, ['select down']],
  [{ onlyKeyDown: false, filterKeys: ['select'] }, ['select down', 'select up']],
])('with %o it tells of %o', (options, expected) => {
  const heard: string[] = [];
  const leave = listenToKeyEvents({
    ...options,
    onKeyEvent: ({ keyName, action }) => heard.push(`${keyName} ${action}`),
  });
  for (const key of ['select', 'settings']) for (const action of ['down', 'up'] as const) tell(key, action);
  leave();
  tell('select', 'down');
  expect(heard).toEqual(expected);
});

test('a key that can’t be blocked isn’t, and nothing fails', async () => {
  expect(await keyBlocking.blockKey('menu')).toBe(true);
  blockKey.mockRejectedValueOnce(new Error('quebrou'));
  expect(await keyBlocking.blockKey('menu')).toBe(false);
  delete device.nativeServices.provided.TVKeyEventModule;
  expect([await keyBlocking.blockKey('menu'), await keyBlocking.getKnownKeys()]).toEqual([false, []]);
});
