/*
 * Checks which view a screen picks from a set of plain facts, and when a whole playlist counts as
 * out of schedule. The facts are handed in directly, so no store has to be filled first. Each case
 * names just what differs from one default set.
 */
import { expect, test } from 'vitest';

import type { Media } from '../services/media/Media';
import { chooseScreen, isAllOutOfSchedule, type ScreenFacts, type View } from './shownView';

const media: Media = { id: 'a', type: 'image', url: 'https://loja.tv/a.jpg' };
/**
 * By themselves the defaults are a paired, connected screen with nothing to play, which gives
 * 'pairing'. `given` is spread last so that a case overrides them.
 */
const facts = (given: Partial<ScreenFacts>): ScreenFacts => ({
  isUSBPlaylistSeen: false,
  isLocked: false,
  mode: 'account',
  isLocalPlaying: false,
  authenticated: true,
  connected: true,
  configMode: 'playlist',
  activeCount: 0,
  rawMedias: [],
  ...given,
});

// Rows with several facts pin the order of the checks: a stick wins over the lock, and the lock
// over a playlist.
test.each<[string, Partial<ScreenFacts>, View]>([
  ['nobody has chosen for', { mode: 'unset', authenticated: false }, 'welcome'],
  ['was paired before anybody chose', { mode: 'unset', activeCount: 1 }, 'media'],
  ['a phone feeds', { mode: 'local' }, 'local'],
  ['plays what a phone has sent', { mode: 'local', isLocalPlaying: true }, 'local_player'],
  ['has no account', { authenticated: false, connected: false }, 'pairing'],
  ['was just paired', {}, 'pairing'],
  ['plays', { activeCount: 1 }, 'media'],
  ['downloads its first files', { rawMedias: [media] }, 'media'],
  ['has lost its network with nothing to play', { connected: false }, 'media'],
  ['shows prices', { configMode: 'price_table' }, 'price_table'],
  ['shows prices without a network', { configMode: 'price_table', connected: false }, 'price_table'],
  ['is locked while it plays', { isLocked: true, activeCount: 1 }, 'locked'],
  ['plays a stick while it is locked', { isUSBPlaylistSeen: true, isLocked: true }, 'usb'],
  ['shows a layout', { configMode: 'editor' }, 'editor'],
])('a screen that %s', (_, given, view) => {
  expect(chooseScreen(facts(given))).toBe(view);
});

test('a playlist is out of schedule only when all of it is', () => {
  const now = Date.UTC(2026, 0, 5);
  const over = { ...media, scheduleEnd: '2026-01-04T00:00:00Z' };
  expect(isAllOutOfSchedule(facts({ rawMedias: [over] }), now)).toBe(true);
  expect(isAllOutOfSchedule(facts({ rawMedias: [over, media] }), now)).toBe(false);
  // `every` is true for an empty list, so the length check alone makes this false.
  expect(isAllOutOfSchedule(facts({}), now)).toBe(false);
});
