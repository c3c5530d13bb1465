import { describe, expect, test } from 'vitest';

import type { Media } from '../../../services/media/Media';
import {
  clampMediaIndex,
  materiallyDifferent,
  nextRefreshNonce,
  resolveCurrentMediaIndex,
} from './mediaLists';

const bread: Media = {
  id: 'bread',
  type: 'image',
  url: 'https://a.example.com/bread.jpg?token=1',
  displayDuration: 10,
};
const milk: Media = { id: 'milk', type: 'video', url: 'https://a.example.com/milk.mp4' };

test.each<[string, Media[], boolean]>([
  ['another title', [{ ...bread, title: 'Pão' }, milk], false],
  ['an address signed anew', [{ ...bread, url: 'https://b.example.com/bread.jpg?token=2' }, milk], false],
  ['a finished download', [{ ...bread, isDownloaded: true }, milk], true],
  ['another duration', [{ ...bread, displayDuration: 12 }, milk], true],
  ['another order', [milk, bread], true],
  ['an item less', [bread], true],
])('%s makes a material difference: %#', (_, list, differs) => {
  expect(materiallyDifferent([bread, milk], list)).toBe(differs);
});

describe('the place in a new list', () => {
  test.each([
    ['follows the shown item', { previousIndex: 0, anchorId: 'milk' }, 1],
    ['stays when the item is gone', { previousIndex: 1, anchorId: 'cheese' }, 1],
    ['is held to the new length', { previousIndex: 7 }, 1],
    ['is the first for a number that is none', { previousIndex: Number.NaN }, 0],
  ])('%s', (_, from, index) => {
    expect(resolveCurrentMediaIndex({ medias: [bread, milk], ...from })).toBe(index);
  });

  test('is 0 in an empty list', () => {
    expect(resolveCurrentMediaIndex({ medias: [], previousIndex: 3, anchorId: 'milk' })).toBe(0);
    expect(clampMediaIndex(0, 5)).toBe(0);
    expect(clampMediaIndex(3, -1)).toBe(0);
  });
});

test('the refresh count begins again before numbers stop being exact', () => {
  expect(nextRefreshNonce(undefined)).toBe(1);
  expect(nextRefreshNonce(9007199254740989)).toBe(9007199254740990);
  expect(nextRefreshNonce(9007199254740990)).toBe(0);
});
