import { beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { GATHER_MS } from '../persistence/GatheredWrites';
import { OpeningPicture } from './OpeningPicture';

const NOW = Date.UTC(2026, 0, 5);
const HOUR = 3_600_000;
const file = 'file:///data/a.jpg';

beforeEach(() => void vi.useFakeTimers({ now: NOW }));

test.each([
  ['what was on the screen last', file, {}],
  ['nothing that is over by now', null, { leftMs: HOUR, startsAt: NOW + HOUR }],
  ['what isn’t over yet', file, { leftMs: HOUR, startsAt: NOW + HOUR / 2 }],
  ['what isn’t over by a clock that was never set', file, { leftMs: HOUR, startsAt: 0 }],
  ['nothing after a film', null, { isFilmNext: true }],
  ['nothing with new logic, which has to show first that it loads', null, { updateId: 'new' }],
])('a start begins with %s', async (_, expected, given) => {
  const { leftMs = null, startsAt = NOW + GATHER_MS, isFilmNext = false, updateId }: Given = given;
  const television = createMemoryDevice();
  const before = new OpeningPicture(television);
  before.remember({ file, leftMs });
  if (isFilmNext) before.remember(null);
  await vi.advanceTimersByTimeAsync(GATHER_MS);

  const next = television.restart();
  if (updateId) next.updater.updateId = updateId;
  vi.setSystemTime(startsAt);
  const complain = vi.spyOn(console, 'warn');
  expect(await new OpeningPicture(next).read()).toBe(expected);
  expect(complain).not.toHaveBeenCalled();
});

interface Given {
  leftMs?: number | null;
  startsAt?: number;
  isFilmNext?: boolean;
  updateId?: string;
}
