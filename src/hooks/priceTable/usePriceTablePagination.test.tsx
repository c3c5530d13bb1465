// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { PriceTableRecord } from '../../services/http/httpService';
import { usePriceTablePagination } from './usePriceTablePagination';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/** Two sections fill a page. */
const tableOf = (sections: number, price = 1): PriceTableRecord => ({
  id: 'pt',
  tvId: 'tv',
  sections: Array.from({ length: sections }, () => ({
    sectionType: 'pork',
    items: [{ name: 'Lombo', price }],
  })),
});

test('pages take turns, whatever prices change, and begin anew when there are fewer', () => {
  const { result, rerender } = renderHook((table: PriceTableRecord) => usePriceTablePagination({ table }), {
    initialProps: tableOf(6),
  });
  const pass = (seconds: number) => act(() => void vi.advanceTimersByTime(seconds * 1000));
  const at = () => [result.current.currentPageIndex, result.current.totalPages];
  // Ten seconds, new prices, five more: the page turns at 15 s only if the new table didn't
  // restart the interval.
  pass(10);
  rerender(tableOf(6, 2));
  pass(5);
  expect(at()).toEqual([1, 3]);
  act(() => result.current.pause());
  pass(60);
  expect(at()).toEqual([1, 3]);
  // No time passes here, so the step from 1 to 2 comes from `nextPage` alone.
  act(() => {
    result.current.resume();
    result.current.nextPage();
  });
  expect(at()).toEqual([2, 3]);
  // Four sections make two pages. Index 2 no longer exists, so it falls back to 0.
  rerender(tableOf(4));
  expect(at()).toEqual([0, 2]);
  // Going back from the first page wraps to the last: (0 - 1 + 2) % 2 = 1.
  act(() => result.current.previousPage());
  expect(at()).toEqual([1, 2]);
});
