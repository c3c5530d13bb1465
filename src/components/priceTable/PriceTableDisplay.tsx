/*
 * Lays out one page of prices: a header, and under it the page's cards side by side. The caller
 * chooses the page and says which one it is; nothing here turns pages. Each section goes to a
 * `SectionCard` together with the page's layout, which decides how wide the card is.
 */
import { memo, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { COLORS, PRICE_TABLE_COLORS } from '../../constants/colorPalettes';
import { PRICE_TABLE_LAYOUT } from '../../services/priceTable/measures';
import type { PriceTablePageContent } from '../../services/priceTable/pages';
import { FittedText } from '../FittedText';
import { SectionCard } from './SectionCard';

/**
 * `memo` compares these by identity, so a page or a notice that is built anew is drawn again, even
 * with the same content.
 */
interface PriceTableDisplayProps {
  page: PriceTablePageContent | null;
  /**
   * Missing or empty, it gives way to the general title.
   */
  tableName?: string | undefined;
  /**
   * Counts from zero, while the header counts from one: index 1 of 3 pages reads "2 / 3". A single
   * page shows no number.
   */
  currentPageIndex?: number;
  totalPages?: number;
  /** Stands between the title and the page's number, so that it covers neither. */
  notice?: ReactNode;
}

/** One page of a price table, over the whole screen. */
export const PriceTableDisplay = memo(function PriceTableDisplay({
  page,
  tableName,
  currentPageIndex = 0,
  totalPages = 1,
  notice,
}: PriceTableDisplayProps) {
  if (!page) return null;
  return (
    <View style={styles.screen}>
      <View style={styles.header}>
        <FittedText style={styles.title} numberOfLines={1}>
          {tableName || 'TABELA DE PREÇOS'}
        </FittedText>
        {notice}
        {totalPages > 1 && (
          <FittedText style={styles.counter}>{`${currentPageIndex + 1} / ${totalPages}`}</FittedText>
        )}
      </View>
      <View style={styles.cards}>
        {page.sections.map((section, place) => (
          <SectionCard key={place} section={section} layout={page.layout} />
        ))}
      </View>
    </View>
  );
});

/**
 * The header's height is fixed, so a notice that comes or goes doesn't move the cards.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, padding: PRICE_TABLE_LAYOUT.CONTAINER_PADDING, backgroundColor: COLORS.BACKGROUND },
  header: {
    height: PRICE_TABLE_LAYOUT.TABLE_HEADER_HEIGHT,
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 24,
    // Some televisions cut off the picture's edges.
    paddingHorizontal: 28,
  },
  title: {
    flex: 1,
    color: PRICE_TABLE_COLORS.ACCENT,
    fontSize: 28,
    lineHeight: 34,
    fontWeight: 'bold',
    includeFontPadding: false,
  },
  counter: { color: PRICE_TABLE_COLORS.ACCENT, fontSize: 22, lineHeight: 34, includeFontPadding: false },
  cards: { flexDirection: 'row', gap: PRICE_TABLE_LAYOUT.GRID_GAP },
});
