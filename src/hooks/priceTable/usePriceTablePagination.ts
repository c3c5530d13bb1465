/*
 * Cuts a price table into pages that fit the window and turns over them on a timer. The window's
 * size gives the rows per card and the cards per page, `buildPages` makes the pages from these,
 * and `useTurns` keeps the index, knowing only how many pages there are.
 */
import { useMemo } from 'react';
import { useWindowDimensions } from 'react-native';

import type { PriceTableRecord } from '../../services/http/httpService';
import { cardsPerPageIn, rowsPerCardIn } from '../../services/priceTable/measures';
import { buildPages } from '../../services/priceTable/pages';
import { useTurns } from './useTurns';

interface PaginationOptions {
  table: PriceTableRecord | null;
  intervalMs?: number;
  enabled?: boolean;
}

/** The pages into which a price table must be cut for this window, and whose turn it is. */
export function usePriceTablePagination({ table, intervalMs = 15_000, enabled = true }: PaginationOptions) {
  const { width, height } = useWindowDimensions();
  const rowsPerCard = rowsPerCardIn(height);
  const cardsPerPage = cardsPerPageIn(width, height);
  const pages = useMemo(
    () => buildPages(table, rowsPerCard, cardsPerPage),
    [table, rowsPerCard, cardsPerPage],
  );
  // Only the number of pages goes in, so new prices that leave it unchanged keep both the page and
  // the running interval.
  const { index, next, previous, isPaused, setPaused } = useTurns(pages.length, intervalMs, enabled);
  return {
    currentPage: pages[index] ?? null,
    currentPageIndex: index,
    totalPages: pages.length,
    nextPage: next,
    previousPage: previous,
    isPaused,
    pause: () => setPaused(true),
    resume: () => setPaused(false),
  };
}
