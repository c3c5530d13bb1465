import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { typedGlobal } from '../../lib/typedGlobal';
import { createMemoryDevice } from '../../platform/memory';
import { installDebugFunctions } from '../../stores/remoteInput/debugFunctions';
import { hiddenSequences } from '../../stores/remoteInput/hiddenSequences';
import { useTVStore } from '../../stores/tv/tvStore';
import { useComboProgress } from './comboProgress';
import { InteractiveUis } from './interactiveUi';
import { KeyStack } from './KeyStack';
import { TVEventMonitor } from './TVEventMonitor';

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
let done: string[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  done = [];
  device = createMemoryDevice();
  uis = new InteractiveUis();
  const sequences = hiddenSequences(useTVStore).map((sequence) => ({
    ...sequence,
    action: () => void done.push(sequence.id),
  }));
  monitor = new TVEventMonitor(sequences, () => void done.push('triple press'));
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

test.each<[string, string[]]>([
  ['R D L U R D D L L U', ['system-settings']],
  ['U U L D U L', ['debug-bar']],
  ['U L D D R U R L', ['maintenance']],
  ['L L L L L', ['network-modal']],
  ['R U R D L D', ['usb-playlist']],
  ['R R R R R', ['reinstall-app']],
  ['U U U', ['previous-media']],
  ['D D D', ['next-media']],
  // A pause that is too long, and one that isn't.
  ['L L L L 5100 L', []],
  ['L L L L 4900 L', ['network-modal']],
  ['R R 3100 R R R', []],
  // A wrong key ends the attempt, and isn't the first one of the next.
  ['U U U L D U L', ['previous-media']],
  ['R R L R R R', []],
  ['R R S R R R', []],
  ['L L S P L L L', ['network-modal']],
  // A second completion at once is dropped; the first one never is.
  ['L L L L L L L L L L', ['network-modal']],
  ['L L L L L 2100 L L L L L', ['network-modal', 'network-modal']],
  ['U U U U U U', ['previous-media']],
  // All three presses lie within two seconds of the first.
  ['P 900 P 900 P', ['triple press']],
  ['P 1500 P 1000 P', []],
  ['D D P D', ['next-media']],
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

test('a debugger plays the strict sequences without keys', () => {
  installDebugFunctions(monitor);
  const shown = () => useComboProgress.getState().combos.find(({ id }) => id === 'reinstall-app')?.progress;
  typedGlobal.activateUpdateSequence?.();
  vi.advanceTimersByTime(400);
  expect(shown()).toBe(4);
  vi.advanceTimersByTime(100);
  expect([done, shown()]).toEqual([['reinstall-app'], 0]);
  typedGlobal.activateUpdateSequence?.();
  typedGlobal.activatePreviousMediaSequence?.();
  typedGlobal.activateNextMediaSequence?.();
  vi.advanceTimersByTime(1000);
  expect(done).toEqual(['reinstall-app', 'previous-media', 'next-media']);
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
  expect(done).toEqual(['triple press', 'previous-media']);
});
