import { expect, it } from 'vitest';

import { strictAddress } from './strictAddress';

it.each([
  ['https://a.tv/Pão [1] 50%.mp4?token=a|b', 'https://a.tv/P%C3%A3o%20%5B1%5D%2050%25.mp4?token=a%7Cb'],
  [
    'https://a.tv/v0/b/x/o/medias%2Fa%20b.mp4?alt=media',
    'https://a.tv/v0/b/x/o/medias%2Fa%20b.mp4?alt=media',
  ],
  ['http://[::1]:80/🎬', 'http://[::1]:80/%F0%9F%8E%AC'],
])('writes %s as %s', (url, strict) => {
  expect(strictAddress(url)).toBe(strict);
});
