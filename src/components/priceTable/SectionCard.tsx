/*
 * Draws one section of a price table as a card with a heading and its rows. The card's height is
 * worked out from the window and not from its rows, and its width follows the layout of the page.
 * Rows that don't fit are clipped at the card's edge, so the section has to arrive already cut to
 * size.
 */
import { memo } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';

import { PRICE_TABLE_COLORS } from '../../constants/colorPalettes';
import { getSectionMeta } from '../../constants/priceTableSections';
import { cardHeightIn, getSectionHeaderHeight, PRICE_TABLE_LAYOUT } from '../../services/priceTable/measures';
import type { CardSection, PriceTablePageContent } from '../../services/priceTable/pages';
import { FittedText } from '../FittedText';
import { PriceItemRow } from './PriceItemRow';

interface SectionCardProps {
  section: CardSection;
  /**
   * 'single' takes the full width; anything else shares the row equally with the cards beside it.
   */
  layout: PriceTablePageContent['layout'];
}

export const SectionCard = memo(function SectionCard({ section, layout }: SectionCardProps) {
  // The type of the section gives the icon and the general title. The section's own name follows
  // after a space, and whichever of the two is missing leaves no stray space.
  const { icon, title } = getSectionMeta(section.sectionType);
  // The hook draws the card again when the window changes its size, so the height keeps up.
  const height = cardHeightIn(useWindowDimensions().height);
  return (
    <View style={[styles.card, { height }, layout === 'single' ? styles.single : styles.double]}>
      <View style={styles.header}>
        <FittedText style={styles.title} numberOfLines={1}>
          <FittedText aria-hidden>{`${icon} `}</FittedText>
          {[title, section.displayName].filter(Boolean).join(' ')}
        </FittedText>
      </View>
      <View style={styles.items}>
        {section.items.map((item, place) => (
          // Known by its place: ids may be missing or come twice.
          <PriceItemRow key={place} item={item} />
        ))}
      </View>
    </View>
  );
});

const L = PRICE_TABLE_LAYOUT;

/**
 * The margin lies outside a view's height, so it is taken off first: were the measured header 50
 * with a margin of 8, the view would get 42, and both together fill 50 again.
 */
const styles = StyleSheet.create({
  card: {
    padding: L.CARD_PADDING,
    borderWidth: L.CARD_BORDER_WIDTH,
    borderRadius: 12,
    borderColor: PRICE_TABLE_COLORS.BORDER,
    backgroundColor: PRICE_TABLE_COLORS.CARD_SURFACE,
    overflow: 'hidden',
  },
  single: { width: '100%' },
  double: { flex: 1 },
  header: {
    height: getSectionHeaderHeight() - L.SECTION_HEADER_MARGIN_BOTTOM,
    marginBottom: L.SECTION_HEADER_MARGIN_BOTTOM,
    borderBottomWidth: L.SECTION_HEADER_BORDER_WIDTH,
    borderBottomColor: PRICE_TABLE_COLORS.ACCENT,
  },
  title: {
    color: PRICE_TABLE_COLORS.ACCENT,
    fontSize: L.SECTION_TITLE_FONT_SIZE,
    lineHeight: 30,
    fontWeight: 'bold',
    includeFontPadding: false,
  },
  items: { gap: L.ITEMS_GAP },
});
