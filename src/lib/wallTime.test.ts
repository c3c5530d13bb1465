import { expect, test, vi } from 'vitest';

import { wallTime } from './wallTime';

/** What Android 9 and older take for these zones from November to February. */
const OLD_SUMMER: Partial<Record<string, string>> = {
  'America/Sao_Paulo': 'Etc/GMT+2',
  'America/Cuiaba': 'Etc/GMT+3',
};

test.each([
  ['America/Sao_Paulo', { weekday: 0, minutes: 21 * 60 + 30 }],
  ['America/Cuiaba', { weekday: 0, minutes: 20 * 60 + 30 }],
  ['America/Manaus', { weekday: 0, minutes: 20 * 60 + 30 }],
  ['Europe/Lisbon', { weekday: 1, minutes: 30 }],
  ['Nowhere', { weekday: 1, minutes: 30 }],
])('the clock on a wall in %s, by a television that still knows Brazil’s summer time', (zone, expected) => {
  const { DateTimeFormat } = Intl;
  vi.spyOn(Intl, 'DateTimeFormat').mockImplementation(function (locale, { timeZone = '', ...options } = {}) {
    return new DateTimeFormat(locale, { ...options, timeZone: OLD_SUMMER[timeZone] ?? timeZone });
  });
  expect(wallTime(Date.parse('2026-01-06T00:30:00Z'), zone)).toEqual(expected);
  vi.restoreAllMocks();
});
