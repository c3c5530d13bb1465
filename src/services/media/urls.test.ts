import { expect, test } from 'vitest';

import { extractUrlPath, inferTypeFromUrl, urlsAreEquivalent } from './urls';

test.each([
  ['https://cdn.example.com/clips/INTRO.MOV?poster=a.jpg', 'video'],
  ['clips/live.M3U8#t=1', 'video'],
  ['https://cdn.example.com/mp4/poster', 'image'],
  ['https://example.mov', 'image'],
  ['clip.mp4?poster=https://cdn.example.com/a.jpg', 'video'],
  [undefined, 'image'],
])('the type of %s is %s', (url, type) => {
  expect(inferTypeFromUrl(url)).toBe(type);
});

test.each([
  [
    'one object by its storage address',
    'https://storage.example.com/v0/b/shop/o/medias%2Fa%20b.mp4?alt=media&token=1',
    '/medias/a b.mp4',
  ],
  [
    'the same object by its public address',
    'https://storage.googleapis.com/shop.appspot.com/medias/a%20b.mp4',
    '/medias/a b.mp4',
  ],
  ['any other address', 'https://cdn.example.com/medias/a%20b.mp4/?v=2', '/medias/a b.mp4'],
  ['the root', 'https://cdn.example.com/', '/'],
  ['a host alone', 'https://cdn.example.com?v=2', '/'],
  ['a broken escape', 'https://cdn.example.com/a%ZZb.mp4?v=2', '/a%ZZb.mp4'],
  ['no address at all', 'medias/a.mp4?v=2', 'medias/a.mp4?v=2'],
  ['nothing', undefined, ''],
])('path of %s', (_, url, path) => {
  expect(extractUrlPath(url)).toBe(path);
});

test.each([
  ['https://a.example.com/clip.mp4?token=1', 'https://b.example.com/clip.mp4?token=2', true],
  ['https://a.example.com/clip.mp4', 'https://a.example.com/other.mp4', false],
  ['https://a.example.com/clip.mp4', '', false],
  [undefined, null, true],
  [undefined, '', false],
])('%s and %s lead to the same object: %s', (a, b, expected) => {
  expect(urlsAreEquivalent(a, b)).toBe(expected);
});
