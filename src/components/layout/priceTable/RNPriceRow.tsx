/*
 * Draws one line of a price table: name, unit and price. The row listens for its own product
 * through the coordinator, so a change of highlight redraws the rows concerned and not the table.
 * Its fixed height comes from the same function with which the table counts how many rows to draw.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { PRICE_TABLE_COLORS } from '../../../constants/colorPalettes';
import { formatPriceBRL, type HighlightVisual } from '../../../services/layout/editorLayoutEngine';
import { useRowHighlightRN } from '../canvas/CanvasCoordinatorProvider';
import { DesignedText, FONT_LINE_HEIGHT } from '../DesignedText';

interface RNPriceRowProps {
  name: string;
  unit: string;
  price: number;
  fontSize: number;
  scale: number;
  /** How the row looks while a product block shows its product. */
  highlight: HighlightVisual;
  /**
   * When false, the row doesn't subscribe at all.
   */
  highlightOn: boolean;
}

/** In design pixels. Left to the texts, whose lines are whole pixels high, long tables would grow past their end. */
export const rowHeightFor = (fontSize: number): number => fontSize * FONT_LINE_HEIGHT + 13;

/**
 * The memo helps only while `highlight` stays the same object between draws; the table keeps it in
 * a `useMemo` for that.
 */
export const RNPriceRow = memo(function RNPriceRow({
  name,
  unit,
  price,
  fontSize,
  scale,
  highlight,
  highlightOn,
}: RNPriceRowProps) {
  const isHighlighted = useRowHighlightRN(name, highlightOn);
  // A highlight without a colour leaves the name white. The colour goes to the name alone, the
  // weight to name and unit; the price keeps its own style.
  const { backgroundColor, color = '#fff', fontWeight } = isHighlighted ? highlight : NO_HIGHLIGHT;
  const size = fontSize * scale;
  const space = { marginRight: 16 * scale };
  return (
    <View
      style={[
        styles.row,
        {
          height: rowHeightFor(fontSize) * scale,
          paddingHorizontal: 20 * scale,
          borderBottomWidth: scale,
          backgroundColor,
        },
      ]}
    >
      <DesignedText size={size} numberOfLines={1} style={[styles.name, space, { color, fontWeight }]}>
        {name}
      </DesignedText>
      <DesignedText size={(fontSize - 2) * scale} style={[styles.unit, space, { fontWeight }]}>
        {unit}
      </DesignedText>
      <DesignedText size={size} style={styles.price}>
        {formatPriceBRL(price)}
      </DesignedText>
    </View>
  );
});

/**
 * Leaves background and weight undefined, so the plain row falls back to its styles.
 */
const NO_HIGHLIGHT: Partial<HighlightVisual> = {};

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', borderColor: PRICE_TABLE_COLORS.BORDER },
  name: { flex: 1 },
  unit: { color: '#aaa' },
  price: { color: PRICE_TABLE_COLORS.PRICE, fontWeight: 'bold' },
});
