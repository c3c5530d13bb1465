/*
 * Checks, in tables of input and expected result, how a media's type is told from its address and
 * when two addresses count as one stored object. Both extractForeignPath and urlsAreEquivalent
 * build on extractUrlPath, so a change to that one can show in three of the four tables.
 */
import { expect, test } from 'vitest';

import { extractForeignPath, extractUrlPath, inferTypeFromUrl, urlsAreEquivalent } from './urls';

// After the address and the expected type come the fallback names. An extension outweighs them, so
// poster.jpg stays an image despite video/mp4. A name that starts with neither image nor video is
// passed over, and with none left the answer is image.
test.each([
  ['https://cdn.example.com/clips/INTRO.MOV?poster=a.jpg', 'video'],
  ['clips/live.M3U8#t=1', 'video'],
  // Older phones and cameras make these.
  ['https://cdn.example.com/clips/entrada.m4v', 'video', 'application/octet-stream'],
  ['https://cdn.example.com/clips/entrada.3gp', 'video', undefined, 'image'],
  ['https://cdn.example.com/mp4/poster', 'image'],
  ['https://example.mov', 'image'],
  ['clip.mp4?poster=https://cdn.example.com/a.jpg', 'video'],
  [undefined, 'image'],
  ['https://cdn.example.com/files/7', 'video', 'video/mp4', 'image'],
  ['https://cdn.example.com/get.php?id=7', 'video', undefined, 'video'],
  ['https://cdn.example.com/files/7', 'image', 'application/octet-stream', 'text'],
  ['https://cdn.example.com/poster.jpg', 'image', 'video/mp4', 'video'],
])('the type of %s is %s', (url, type, ...names) => {
  expect(inferTypeFromUrl(url, ...names)).toBe(type);
});

// The first four must give one path: %2F after /o/ is decoded, the bucket shop.appspot.com is cut
// off, and a slash at the end goes unless it is the whole path.
test.each([
  [
    'one object by its storage address',
    'https://firebasestorage.googleapis.com/v0/b/shop/o/medias%2Fa%20b.mp4?alt=media&token=1',
    '/medias/a b.mp4',
  ],
  [
    'the same object by its public address',
    'https://storage.googleapis.com/shop.appspot.com/medias/a%20b.mp4',
    '/medias/a b.mp4',
  ],
  [
    'the same from its usual host',
    'https://d1.cloudfront.net/medias/a%20b.mp4/?Expires=2',
    '/medias/a b.mp4',
  ],
  ['the same from any other host', 'https://cdn.example.com/medias/a%20b.mp4?v=2', '/medias/a b.mp4'],
  ['a root', 'https://cdn.example.com/', '/'],
  ['a host alone', 'https://cdn.example.com#top', '/'],
  ['a broken escape', 'https://media.quenvaris.com/a%ZZb.mp4?v=2', '/a%ZZb.mp4'],
  ['no address at all', 'medias/a.mp4?v=2', 'medias/a.mp4?v=2'],
  ['nothing', undefined, ''],
])('path of %s', (_, url, path) => {
  expect(extractUrlPath(url)).toBe(path);
});

// Elsewhere than on the own storage, host and v=2 stay part of the identity, while Expires and
// Signature drop out.
test.each([
  ['https://media.quenvaris.com/a%20b.png?v=2', '/a b.png'],
  ['https://CDN.example.com/a%20b.png/?v=2&Expires=1&Signature=x%3D', 'cdn.example.com/a b.png?v=2'],
  ['a.png?v=2', 'a.png?v=2'],
])('%s may be somebody else’s: %s', (url, path) => {
  expect(extractForeignPath(url)).toBe(path);
});

// Undefined and null both compare as null; an empty string doesn't, so it differs from undefined.
test.each([
  ['https://d1.cloudfront.net/clip.mp4?v=1', 'https://d2.cloudfront.net/clip.mp4?v=2', true],
  ['https://a.example.com/clip.mp4?token=1', 'https://a.example.com/clip.mp4?token=2', true],
  ['https://a.example.com/clip.mp4', 'https://b.example.com/clip.mp4', true],
  ['https://a.example.com/clip.mp4', 'https://a.example.com/other.mp4', false],
  ['https://a.example.com/clip.mp4', '', false],
  [undefined, null, true],
  [undefined, '', false],
])('%s and %s lead to the same object: %s', (a, b, expected) => {
  expect(urlsAreEquivalent(a, b)).toBe(expected);
});
