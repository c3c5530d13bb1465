import { useEffect, useEffectEvent, useState } from 'react';

import { PriceTableDisplay } from '../../components/priceTable/PriceTableDisplay';
import { PriceTablePlaceholder } from '../../components/priceTable/PriceTablePlaceholder';
import { usePriceTablePagination } from '../../hooks/priceTable/usePriceTablePagination';
import { useDelayedFlag } from '../../hooks/useDelayedFlag';
import { askRegularly } from '../../stores/tv/askRegularly';
import {
  selectIsRefreshingPriceTable,
  selectPriceTable,
  selectTvId,
  useTVStore,
} from '../../stores/tv/tvStore';
import { StatusNotice } from './StatusNotice';

/** Enough for a stored table to be read. */
const READING_MS = 500;

interface PriceTablePageProps {
  rotationIntervalMs?: number;
  onPageChange?: (index: number) => void;
  onError?: (text: string) => void;
  /** The prices are older than a day. */
  cacheExpired?: boolean;
}

/** The screen's price table, page by page. What the screen holds is shown, whatever becomes of a fetch. */
export function PriceTablePage({
  rotationIntervalMs = 15_000,
  onPageChange,
  onError,
  cacheExpired = false,
}: PriceTablePageProps) {
  const tvId = useTVStore(selectTvId);
  const table = useTVStore(selectPriceTable);
  const isRefreshing = useTVStore(selectIsRefreshingPriceTable);
  const isLoading = useFreshPrices(tvId);
  const isLoadingLong = useDelayedFlag(isLoading, READING_MS);
  const { currentPage, currentPageIndex, totalPages } = usePriceTablePagination({
    table,
    intervalMs: rotationIntervalMs,
  });

  const tellPage = useEffectEvent(() => onPageChange?.(currentPageIndex));
  useEffect(() => {
    if (totalPages > 0) tellPage();
  }, [currentPageIndex, totalPages]);
  const tellError = useEffectEvent((text: string) => onError?.(text));
  useEffect(() => {
    if (!tvId) tellError('TV ID não encontrada');
  }, [tvId]);

  if (currentPage) {
    return (
      <PriceTableDisplay
        page={currentPage}
        tableName={table?.name}
        currentPageIndex={currentPageIndex}
        totalPages={totalPages}
        notice={noticeFor(isRefreshing, cacheExpired)}
      />
    );
  }
  if (!tvId) return <PriceTablePlaceholder variant="error" />;
  if (isLoading) return isLoadingLong && <PriceTablePlaceholder variant="loading" />;
  return <PriceTablePlaceholder variant="empty" message="Nenhuma tabela de preços configurada" />;
}

/** Asks for the newest prices for as long as they are shown. True until the first answer, or until there is none. */
function useFreshPrices(tvId: string): boolean {
  const [askedFor, setAskedFor] = useState<string>();
  useEffect(() => {
    if (!tvId) return undefined;
    const ask = () => useTVStore.getState().fetchPriceTable(undefined, { isQuiet: true });
    let isShown = true;
    void ask().then(() => isShown && setAskedFor(tvId));
    const stopAsking = askRegularly(() => void ask());
    return () => {
      isShown = false;
      stopAsking();
    };
  }, [tvId]);
  return askedFor !== tvId;
}

// The same elements each time, so that a page is drawn only when it has changed.
const REFRESHING = <StatusNotice kind="refreshing" />;
const OUTDATED = <StatusNotice kind="outdated" />;

function noticeFor(isRefreshing: boolean, isOutdated: boolean) {
  if (isRefreshing) return REFRESHING;
  return isOutdated ? OUTDATED : null;
}
