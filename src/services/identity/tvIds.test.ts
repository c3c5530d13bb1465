import { expect, test } from 'vitest';

import { isValidTvId, tvIdsMatch } from './tvIds';

const UUID = '11111111-1111-4111-8111-11111111111a';

test.each([
  [`tv_${UUID}`, true],
  [`FALLBACK_${UUID.toUpperCase()}`, true],
  [`tv_fallback_${UUID}`, false],
  ['tv_11111111-1111-1111-8111-11111111111a', false],
  [null, false],
])('%s has the form of a TV id: %s', (id, isValid) => {
  expect(isValidTvId(id)).toBe(isValid);
});

test('an id matches in any spelling, and an empty one matches none', () => {
  expect(tvIdsMatch(' TV_1', 'tv_1')).toBe(true);
  expect(tvIdsMatch('', '')).toBe(false);
});
