import { expect, test } from 'vitest';

import { BoundedMap } from './BoundedMap';

test('a full map forgets what was set longest ago, and only for something new', () => {
  const forgotten: string[] = [];
  const map = new BoundedMap<number>(2, (key) => forgotten.push(key));
  map.set('a', 1).set('b', 2).set('a', 3);
  expect(forgotten).toEqual([]);
  map.set('c', 4);
  expect([...map]).toEqual([
    ['a', 3],
    ['c', 4],
  ]);
  expect(forgotten).toEqual(['b']);
});
