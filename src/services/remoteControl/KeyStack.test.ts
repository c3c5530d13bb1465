import { beforeEach, expect, test } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { type KeyListener, KeyStack } from './KeyStack';

let device = createMemoryDevice();
let stack = new KeyStack(device);
let heard: string[] = [];

beforeEach(() => {
  device = createMemoryDevice();
  stack = new KeyStack(device);
  stack.start();
  heard = [];
});

const listener = (name: string, uses: readonly string[] = [], keys?: KeyListener['keys']): KeyListener => ({
  keys,
  onPress(key) {
    heard.push(`${name} ${key}`);
    return uses.includes(key);
  },
});

const press = (...keys: string[]) => {
  heard = [];
  keys.forEach((key) => device.remoteControl.press(key));
  return heard;
};

test('the newest hears first, and hands on what it doesn’t use', () => {
  stack.join(listener('screen', ['back']));
  const closeDialog = stack.join(listener('dialog', ['back'], ['back', 'menu']));
  stack.join(listener('sequences'), { isLast: true });
  expect(press('back', 'menu', 'left')).toEqual([
    'dialog back',
    'dialog menu',
    'screen menu',
    'sequences menu',
    'screen left',
    'sequences left',
  ]);
  closeDialog();
  expect(press('back')).toEqual(['screen back']);
});

test('a listener that fails has used nothing', () => {
  stack.join(listener('screen'));
  stack.join({
    onPress() {
      throw new Error('quebrou');
    },
  });
  expect(press('select')).toEqual(['screen select']);
});

test('of the key service it takes only the presses that the toolkit never sees', () => {
  stack.join(listener('screen'));
  const tell = (keyName: string, isBlocked: boolean) =>
    (['down', 'up'] as const).forEach((action) =>
      device.nativeServices.emit('onTVKeyEvent', { keyName, keyCode: 0, action, isBlocked }),
    );
  tell('left', false);
  tell('settings', true);
  expect(heard).toEqual(['screen settings']);
});
