import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { validateAuthData, validateMediaState } from './recordValidation';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-17T12:00:00Z') }));
afterEach(() => void vi.useRealTimers());

const LOGIN = { token: '1234567890', userId: '12345', authenticatedAt: '2026-12-16T12:00:00Z' };

it.each([
  { name: 'the shortest login', change: {}, errors: [], warnings: [] },
  {
    name: 'too short texts',
    change: { token: '123456789', userId: '1234', tvId: 'tv_1' },
    errors: ['Token inválido ou muito curto', 'User ID inválido ou muito curto'],
    warnings: [
      'TV ID presente no auth blob mas malformado — ignorando (tvId now lives in tvIdentityManager)',
    ],
  },
  {
    name: 'dates that are none',
    change: { authenticatedAt: 'yesterday', expiresAt: 'tomorrow' },
    errors: ['Data de autenticação malformada'],
    warnings: ['Data de expiração malformada'],
  },
  {
    name: 'old dates',
    change: { authenticatedAt: '2026-11-01T00:00:00Z', expiresAt: '2026-12-17T12:00:00Z' },
    errors: [],
    warnings: [
      'Dados de autenticação antigos (47 dias)',
      'Token expirado (pode ser skew de relógio — grace period aplicado na leitura)',
    ],
  },
  {
    name: 'numbers',
    change: { authenticatedAt: 5, refreshToken: 5, expiresAt: 5 },
    errors: ['Data de autenticação inválida'],
    warnings: ['Refresh token deve ser string', 'Data de expiração deve ser string'],
  },
])('judges a login with $name', ({ change, errors, warnings }) => {
  expect(validateAuthData({ ...LOGIN, ...change })).toEqual({
    isValid: errors.length === 0,
    errors,
    warnings,
  });
});

it('refuses a media state only when it has no list of media', () => {
  const medias = [
    { id: 'a', title: 'A', type: 'video', scheduleStart: null },
    { id: 'b', type: 'text', scheduleStart: 5, scheduleEnd: 'soon' },
  ];
  expect(validateMediaState({ medias, currentMediaIndex: -1, lastUpdated: 'now' })).toEqual({
    isValid: true,
    errors: [],
    warnings: [
      'Mídia 1: título inválido',
      'Mídia 1: tipo inválido',
      'Mídia 1: scheduleStart deve ser string ISO 8601',
      'Mídia 1: scheduleEnd malformado',
      'Índice de mídia atual inválido',
      'Data de última atualização malformada',
      'Estado da TV inválido',
    ],
  });
  expect(validateMediaState({ medias: {} }).errors).toEqual(['Lista de mídias deve ser um array']);
  expect(validateMediaState(null).errors).toEqual(['Estado de mídia inválido: não é um objeto']);
});
