/*
 * Pins down how a changed playlist is merged into the one that plays. One part compares lists item
 * by item and expects the very objects of before wherever nothing that matters has changed, so
 * identity (`toBe`) is what counts and not equal content. The other part follows the shown item to
 * its new index, with the clamped old index when it is gone.
 */
import { expect, test } from 'vitest';

import type { Media } from '../media/Media';
import {
  clampMediaIndex,
  materiallyDifferent,
  resolveCurrentMediaIndex,
  withUnchanged,
} from './playlistChanges';

const bread: Media = {
  id: 'bread',
  type: 'image',
  url: 'https://a.example.com/bread.jpg?token=1',
  displayDuration: 10,
};
const milk: Media = { id: 'milk', type: 'video', url: 'https://a.example.com/milk.mp4' };

test.each<[string, Media[], boolean]>([
  ['another title', [{ ...bread, title: 'Pão' }, milk], false],
  ['an address signed anew', [{ ...bread, url: 'https://a.example.com/bread.jpg?token=2' }, milk], false],
  ['a finished download', [{ ...bread, isDownloaded: true }, milk], true],
  ['another duration', [{ ...bread, displayDuration: 12 }, milk], true],
  ['another kind', [{ ...bread, type: 'video' }, milk], true],
  ['another end', [{ ...bread, expiresAt: '2026-02-01T00:00:00Z' }, milk], true],
  ['another order', [milk, bread], true],
  ['an item less', [bread], true],
])('%s makes a material difference: %#', (_, list, differs) => {
  expect(materiallyDifferent([bread, milk], list)).toBe(differs);
});

// Two items share the id "bread" but last 10 and 5 seconds. Each clone must therefore be compared
// with the item in its own place: looked up by id alone, both would meet the same former item, and
// one of them would seem changed.
test('an item that plays as before stays the same object while others change', () => {
  const copy = { ...bread, displayDuration: 5 };
  const before = [bread, milk, copy];
  expect(withUnchanged(before, structuredClone(before))).toBe(before);
  const after = withUnchanged(
    before,
    [milk, { ...milk, id: 'new' }, bread].map((media) => ({ ...media })),
  );
  expect(after[0]).toBe(milk);
});

// Each letter is an item's id, and the one at the previous index is the anchor. From index 2 of
// "abac" to "xabac", "a" stands at 1 and 3, both one step away, and the later wins: 3.
test.each([
  ['follows the shown item', 'abc', 'cab', 2, 0],
  ['stays when the item is gone', 'abc', 'ab', 2, 1],
  ['is 0 in an empty list', 'abc', '', 2, 0],
  ['is the nearest of several copies', 'abac', 'abac', 2, 2],
  ['follows a copy when something comes before it', 'abac', 'xabac', 2, 3],
  ['follows a copy when something before it goes', 'xabac', 'abac', 3, 2],
])('the place in a changed list %s', (_, before, after, previousIndex, index) => {
  const medias = [...after].map((id): Media => ({ id, type: 'image' }));
  expect(resolveCurrentMediaIndex({ medias, previousIndex, anchorId: before[previousIndex] })).toBe(index);
});

// NaN has to be caught before the bounds are applied, as Math.min and Math.max would pass it on.
test('an index is held to the list', () => {
  expect([
    clampMediaIndex(0, 5),
    clampMediaIndex(3, -1),
    clampMediaIndex(3, 7),
    clampMediaIndex(3, NaN),
  ]).toEqual([0, 0, 2, 0]);
});
