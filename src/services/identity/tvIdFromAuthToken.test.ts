import { expect, it } from 'vitest';

import { decodeJwtPayload } from '../auth/decodeJwtPayload';
import { recoverTvIdFromPersistedToken } from './tvIdFromAuthToken';

const tokenOf = (payload: string) => `header.${Buffer.from(payload).toString('base64url')}.signature`;
const tvIdIn = (token: string) =>
  recoverTvIdFromPersistedToken({
    getAuthData: async () => ({ token, userId: 'user', authenticatedAt: '' }),
  });

it.each([
  ['its first acceptable claim', { tv_id: 'screen 7', tvId: 7, sub: ' tv_12345678 ' }, 'tv_12345678'],
  ['the first of several', { sub: 'tv_cccccccc', tvId: 'tv_bbbbbbbb', tv_id: 'tv_aaaaaaaa' }, 'tv_aaaaaaaa'],
  ['nothing without such a claim', { name: 'Recepção' }, null],
])('reads %s', async (_, claims, tvId) => {
  expect(await tvIdIn(tokenOf(JSON.stringify(claims)))).toBe(tvId);
});

it('reads claims of any length and alphabet', () => {
  for (const name of ['é', 'Salão', 'TV da recepção ☕', '>>>???', 'x']) {
    expect(decodeJwtPayload(tokenOf(JSON.stringify({ name })))).toEqual({ name });
  }
});

it.each(['', 'a.b', 'a..c', 'a.b.c.d', 'a.*.c', tokenOf('no JSON'), tokenOf('"text"'), tokenOf('null')])(
  'finds no claims in "%s"',
  async (token) => {
    expect(decodeJwtPayload(token)).toBeNull();
    expect(await tvIdIn(token)).toBeNull();
  },
);

it('finds nothing when the login can not be read', async () => {
  const getAuthData = () => Promise.reject(new Error('storage gone'));
  expect(await recoverTvIdFromPersistedToken({ getAuthData })).toBeNull();
});
