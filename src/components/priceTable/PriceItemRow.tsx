import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { PRICE_TABLE_COLORS } from '../../constants/colorPalettes';
import { formatPriceBRL, type PriceTableItem } from '../../services/layout/editorLayoutEngine';
import { getItemRowHeight, PRICE_TABLE_LAYOUT } from '../../services/priceTable/measures';
import { MarqueeText } from '../MarqueeText';

const MARQUEE_SPEED = 40;

interface PriceItemRowProps {
  item: PriceTableItem;
}

export const PriceItemRow = memo(function PriceItemRow({ item }: PriceItemRowProps) {
  return (
    <View style={styles.row}>
      <View style={styles.name}>
        <MarqueeText text={item.name} speed={MARQUEE_SPEED} style={styles.text} />
      </View>
      <View style={styles.price}>
        <MarqueeText
          text={`${formatPriceBRL(item.price)} / ${item.unit}`}
          speed={MARQUEE_SPEED}
          style={[styles.text, styles.priceText]}
        />
      </View>
    </View>
  );
}, looksTheSame);

/** A new table brings new objects also for what nobody has changed. */
function looksTheSame({ item: before }: PriceItemRowProps, { item: now }: PriceItemRowProps): boolean {
  return before.name === now.name && before.price === now.price && before.unit === now.unit;
}

const styles = StyleSheet.create({
  row: {
    // Left to the text, whose lines are higher than its font, long cards would grow past their end.
    height: getItemRowHeight(),
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 12,
    borderBottomWidth: PRICE_TABLE_LAYOUT.ITEM_BORDER_WIDTH,
    borderBottomColor: PRICE_TABLE_COLORS.BORDER,
  },
  name: { flex: 1, marginRight: 16 },
  // However long the unit is, something of the name is to be read.
  price: { minWidth: 150, maxWidth: '60%' },
  text: {
    fontSize: PRICE_TABLE_LAYOUT.ITEM_FONT_SIZE,
    lineHeight: 24,
    color: PRICE_TABLE_COLORS.ITEM_TEXT,
  },
  priceText: { color: PRICE_TABLE_COLORS.PRICE, fontWeight: 'bold', textAlign: 'right' },
});
