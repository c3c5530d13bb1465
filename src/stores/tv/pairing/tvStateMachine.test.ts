import { expect, test } from 'vitest';

import { classifyTransition } from './tvStateMachine';

test.each([
  ['playing', 'waiting_pairing', 'despareamento'],
  ['waiting_pairing', 'paired', 'recovery'],
  ['error', 'connecting', 'recovery'],
  ['error', 'playing', 'illegal'],
  ['paired', 'initializing', 'illegal'],
  ['constructor', 'paired', 'illegal'],
  ['connecting', 'paired', 'normal'],
  ['paired', 'paired', 'noop'],
])('from %s to %s is %s', (from, to, kind) => {
  expect(classifyTransition(from, to)).toBe(kind);
});
