import { expect, it } from 'vitest';

import { secureKey } from './secureKey';

it('gives every key a name of its own that the secure store allows', () => {
  const keys = [
    '@quenvaris:token',
    '@quenvaris_token',
    '_0040quenvaris:token',
    '@quenvaris:ação',
    '😀',
    '-',
    '.',
  ];
  const names = keys.map(secureKey);
  expect(names[0]).toBe('_0040quenvaris_003atoken');
  expect(new Set(names).size).toBe(keys.length);
  for (const name of names) expect(name).toMatch(/^[\w.-]+$/);
});
