import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { PRICE_TABLE_COLORS } from '../../../constants/colorPalettes';
import {
  blockContentScale,
  isHighlightSyncEnabled,
  paginatePriceTable,
  type PriceTableBlock,
  type PriceTableBlockPage,
  resolveHighlightVisual,
  textScaleFactor,
} from '../../../services/layout/editorLayoutEngine';
import { useCanvasCoordinator } from '../canvas/CanvasCoordinatorProvider';
import { DesignedText } from '../DesignedText';
import { RNPriceRow, rowHeightFor } from './RNPriceRow';
import { RNSectionHeader } from './RNSectionHeader';

const SHORTEST_PAGE_MS = 1000;

/** A table of prices. What doesn't fit is cut off. */
export function RNPriceTableBlock({ block, scale }: { block: PriceTableBlock; scale: number }) {
  const { title, icon, showHeader, accentColor, highlightSync, textScale } = block.props;
  const fontSize = block.props.fontSize * textScaleFactor(textScale);
  const highlight = useMemo(
    () => resolveHighlightVisual(highlightSync, accentColor),
    [highlightSync, accentColor],
  );
  // The frame is drawn at the scale of the canvas, what it holds at its own.
  const height = block.height / blockContentScale(block, 1);
  const sections = beginningOf(useShownSections(block), Math.ceil(height / rowHeightFor(fontSize)));
  const titleSize = fontSize * scale * 1.4;

  return (
    <View style={[styles.card, { borderRadius: 12 * scale, borderWidth: 2 * scale }]}>
      {showHeader && (
        <View
          style={[
            styles.header,
            {
              padding: 12 * scale,
              gap: 8 * scale,
              borderBottomWidth: 2 * scale,
              borderBottomColor: accentColor,
            },
          ]}
        >
          <DesignedText size={titleSize}>{icon}</DesignedText>
          <DesignedText size={titleSize} style={[styles.title, { color: accentColor }]}>
            {title}
          </DesignedText>
        </View>
      )}
      <View style={styles.body}>
        {sections.map(({ sectionType, sectionLabel, sectionIcon, items }, place) => (
          // Sections and rows are known by their place: ids and types may come twice.
          <View key={place}>
            <RNSectionHeader
              sectionType={sectionType}
              sectionLabel={sectionLabel}
              sectionIcon={sectionIcon}
              accent={accentColor}
              fontSize={fontSize}
              scale={scale}
            />
            {items.map(({ name, unit, price }, row) => (
              <RNPriceRow
                key={row}
                name={name}
                unit={unit}
                price={price}
                fontSize={fontSize}
                scale={scale}
                highlight={highlight}
                highlightOn={isHighlightSyncEnabled(highlightSync)}
              />
            ))}
          </View>
        ))}
      </View>
    </View>
  );
}

/** So many rows, which is all that can be seen: a television would take minutes to draw a shop's whole stock. */
function beginningOf(sections: readonly PriceTableBlockPage[], rows: number): PriceTableBlockPage[] {
  let left = rows;
  return sections.flatMap((section) => {
    const items = section.items.slice(0, left);
    left -= items.length;
    return items.length > 0 ? [{ ...section, items }] : [];
  });
}

/** All sections, or the page whose turn it is. Tells the other blocks of the canvas which section that is of. */
function useShownSections({ id, props }: PriceTableBlock): PriceTableBlockPage[] {
  const { sections, autoPaginate, itemsPerPage, rotationIntervalMs } = props;
  // One page for each section that has rows, unless the table takes turns.
  const pages = useMemo(
    () => paginatePriceTable(sections, autoPaginate ? itemsPerPage : Number.MAX_SAFE_INTEGER),
    [sections, autoPaginate, itemsPerPage],
  );
  const [turn, setTurn] = useState(0);
  const isTurning = autoPaginate && pages.length > 1;
  useEffect(() => {
    if (!isTurning) return undefined;
    const next = () => setTurn((now) => (now + 1) % pages.length);
    const timer = setInterval(next, Math.max(SHORTEST_PAGE_MS, rotationIntervalMs));
    return () => clearInterval(timer);
  }, [isTurning, pages.length, rotationIntervalMs]);

  const page = autoPaginate ? pages[turn % pages.length] : undefined;
  const coordinator = useCanvasCoordinator();
  const category = page?.sectionType ?? null;
  useEffect(() => {
    coordinator?.publishTableCategory(id, category);
    return () => coordinator?.publishTableCategory(id, null);
  }, [coordinator, id, category]);

  return page ? [page] : pages;
}

const styles = StyleSheet.create({
  card: {
    flex: 1,
    backgroundColor: PRICE_TABLE_COLORS.CARD_SURFACE,
    borderColor: PRICE_TABLE_COLORS.BORDER,
    overflow: 'hidden',
  },
  header: { flexDirection: 'row', alignItems: 'center' },
  title: { flexShrink: 1, fontWeight: 'bold' },
  body: { flex: 1, overflow: 'hidden' },
});
