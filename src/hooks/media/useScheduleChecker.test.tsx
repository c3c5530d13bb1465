// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Media } from '../../services/media/Media';
import { useScheduleChecker } from './useScheduleChecker';

const NOON = Date.UTC(2026, 0, 5, 12);

beforeEach(() => void vi.useFakeTimers({ now: NOON }));
afterEach(() => void vi.useRealTimers());

test('a change of the schedule is told once, until the list that is shown follows it', async () => {
  const item = (id: string, fields: Partial<Media> = {}): Media => ({ id, type: 'image', ...fields });
  const soon = new Date(NOON + 90_000).toISOString();
  // `a` ends and `c` begins at the same moment, 90 s after noon, so one change holds both an
  // arrival and a removal.
  const raw = [item('a', { scheduleEnd: soon }), item('b'), item('c', { scheduleStart: soon })];
  const changes: string[] = [];
  const idsOf = (medias: readonly Media[]) => medias.map(({ id }) => id).join('');
  const { rerender, unmount } = renderHook(
    ({ active }) =>
      useScheduleChecker(
        active,
        (now, removed) => changes.push(`${idsOf(now)}-${idsOf(removed)}`),
        true,
        raw,
      ),
    { initialProps: { active: raw.slice(0, 2) } },
  );
  await vi.advanceTimersByTimeAsync(89_999);
  expect(changes).toEqual([]);
  // This goes almost a minute past the moment while the shown list is still `a` and `b`; further
  // looks in that time must not tell the change again.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(changes).toEqual(['bc-a']);
  // The shown list now equals what was told, so nothing is left to tell.
  rerender({ active: raw.slice(1) });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(changes).toEqual(['bc-a']);
  unmount();
  expect(vi.getTimerCount()).toBe(0);
});
