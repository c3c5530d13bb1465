import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { useComboProgress } from './comboProgress';
import { InteractiveUis } from './interactiveUi';
import { KeyStack } from './KeyStack';
import { type HiddenActions, TVEventMonitor } from './TVEventMonitor';

const KEYS: Record<string, string> = {
  U: 'up',
  D: 'down',
  L: 'left',
  R: 'right',
  P: 'playPause',
  S: 'select',
};

let device = createMemoryDevice();
let uis = new InteractiveUis();
let monitor: TVEventMonitor;
let done: (keyof HiddenActions)[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  done = [];
  device = createMemoryDevice();
  uis = new InteractiveUis();
  const note = (action: keyof HiddenActions) => () => void done.push(action);
  monitor = new TVEventMonitor({
    openSystemSettings: note('openSystemSettings'),
    openSystemSettingsByTriplePress: note('openSystemSettingsByTriplePress'),
    toggleDebugBar: note('toggleDebugBar'),
    toggleMaintenance: note('toggleMaintenance'),
    openNetworkSettings: note('openNetworkSettings'),
    openUSBPlaylist: note('openUSBPlaylist'),
    checkForUpdates: note('checkForUpdates'),
    previousMedia: note('previousMedia'),
    nextMedia: note('nextMedia'),
  });
  const stack = new KeyStack(device);
  stack.start();
  stack.join(uis.keys, { isLast: true });
  stack.join(monitor, { isLast: true });
});

afterEach(() => {
  vi.useRealTimers();
});

/** Each letter is a key, and each number a pause in milliseconds. */
const type = (text: string) => {
  for (const [part] of text.matchAll(/\d+|\w/g)) {
    if (Number(part)) vi.advanceTimersByTime(Number(part));
    else device.remoteControl.press(KEYS[part] ?? part);
  }
};

test.each<[string, (keyof HiddenActions)[]]>([
  ['R D L U R D D L L U', ['openSystemSettings']],
  ['U U L D U L', ['toggleDebugBar']],
  ['U L D D R U R L', ['toggleMaintenance']],
  ['L L L L L', ['openNetworkSettings']],
  ['R U R D L D', ['openUSBPlaylist']],
  ['R R R R R', ['checkForUpdates']],
  ['U U U', ['previousMedia']],
  ['D D D', ['nextMedia']],
  // A pause that is too long, and one that isn't.
  ['L L L L 5100 L', []],
  ['L L L L 4900 L', ['openNetworkSettings']],
  ['R R 3100 R R R', []],
  // A wrong key ends the attempt, and isn't the first one of the next.
  ['U U U L D U L', ['previousMedia']],
  ['R R L R R R', []],
  ['R R S R R R', []],
  ['L L S P L L L', ['openNetworkSettings']],
  // A second completion at once is dropped; the first one never is.
  ['L L L L L L L L L L', ['openNetworkSettings']],
  ['L L L L L 2100 L L L L L', ['openNetworkSettings', 'openNetworkSettings']],
  ['U U U U U U', ['previousMedia']],
  // All three presses lie within two seconds of the first.
  ['P 900 P 900 P', ['openSystemSettingsByTriplePress']],
  ['P 1500 P 1000 P', []],
  ['D D P D', ['nextMedia']],
])('%s', (keys, expected) => {
  type(keys);
  expect(done).toEqual(expected);
});

test('shows how far each sequence is, and forgets it after a while', () => {
  const shown = () =>
    useComboProgress
      .getState()
      .combos.filter(({ progress }) => progress > 0)
      .map(({ label, progress, total }) => `${label} ${progress}/${total}`);
  type('R');
  expect(shown()).toEqual(['Configurações do sistema 1/10', 'Reinstalar app 1/5', 'Playlist USB 1/6']);
  type('R');
  expect(shown()).toEqual(['Reinstalar app 2/5']);
  type('8100');
  expect(shown()).toEqual([]);
});

test('plays the update sequence without keys', () => {
  monitor.single.update.forceActivateSequence();
  vi.advanceTimersByTime(400);
  expect(monitor.single.update.clickCount).toBe(4);
  vi.advanceTimersByTime(100);
  expect([done, monitor.single.update.clickCount]).toEqual([['checkForUpdates'], 0]);
  monitor.single.update.forceActivateSequence();
  vi.advanceTimersByTime(1000);
  expect(done).toHaveLength(1);
});

test('on a screen that uses the keys itself only the triple press works', () => {
  const heard: boolean[] = [];
  uis.subscribe(() => {
    throw new Error('quebrou');
  });
  uis.subscribe((hasAny) => heard.push(hasAny));
  const leaveList = uis.register('list');
  const leaveMenu = uis.register('menu');
  type('LLLLL PPP');
  leaveList();
  leaveList();
  expect([uis.active(), heard]).toEqual([['menu'], [true, true, true]]);
  type('DDD');
  leaveMenu();
  type('UUU');
  expect(done).toEqual(['openSystemSettingsByTriplePress', 'previousMedia']);
});
