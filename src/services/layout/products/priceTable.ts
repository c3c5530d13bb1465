/** How a price table on a page is cut into pages, and how its rows light up. */
import { PriceTableSection } from '../../../constants/priceTableSections';
import type { PriceTableBlockSection, PriceTableItem } from '../document/goods';
import { hexWithOpacity } from '../drawing/colors';

export const PRICE_TABLE_SECTION_TYPES = Object.values(PriceTableSection);

export const PRICE_TABLE_HIGHLIGHT_STYLES = ['bold', 'rowBackground', 'textColor'] as const;

export const DEFAULT_HIGHLIGHT_STYLE = 'rowBackground';

/**
 * As the last two digits of a hexadecimal colour this is 47, since 0.28 * 255 is about 71.
 */
export const HIGHLIGHT_ROW_ALPHA = 0.28;

/**
 * One page holds rows of a single section. Label and icon are missing when the section has none of
 * its own.
 */
export interface PriceTableBlockPage {
  sectionType: string;
  sectionLabel?: string;
  sectionIcon?: string;
  items: PriceTableItem[];
}

/**
 * Leaving everything out means highlighting is on, in the default style and the caller's fallback
 * colour.
 */
export interface HighlightSync {
  enabled?: boolean | undefined;
  style?: string | undefined;
  color?: string | undefined;
}

export interface HighlightVisual {
  backgroundColor?: string;
  color?: string;
  fontWeight: 'bold' | '900';
}

/** The rows that are shown, in their order. */
export const activeItems = ({ items }: Pick<PriceTableBlockSection, 'items'>): PriceTableItem[] =>
  items.filter(({ isActive }) => isActive).sort((a, b) => a.order - b.order);

/** No page mixes sections. */
export function paginatePriceTable(
  sections: readonly PriceTableBlockSection[],
  itemsPerPage: number,
): PriceTableBlockPage[] {
  // NaN and sizes below 1 become 1, since a size of 0 would divide by zero below; 2.7 becomes 2.
  const size = Math.max(1, Math.floor(itemsPerPage) || 1);
  return sections.flatMap((section) => {
    // Filtered and sorted before the cut, so hidden rows take up no space on a page.
    const items = activeItems(section);
    // Three rows at two a page make two pages, the last with one row. A section without active
    // rows makes none.
    return Array.from({ length: Math.ceil(items.length / size) }, (_, page) => ({
      sectionType: section.sectionType,
      ...(section.label && { sectionLabel: section.label }),
      ...(section.icon && { sectionIcon: section.icon }),
      items: items.slice(page * size, (page + 1) * size),
    }));
  });
}

/**
 * Only an explicit false switches it off.
 */
export const isHighlightSyncEnabled = (highlight?: HighlightSync): boolean => highlight?.enabled !== false;

export function resolveHighlightVisual(
  highlight: HighlightSync | undefined,
  fallbackColor: string,
): HighlightVisual {
  // A colour of nothing but spaces also gives way to the fallback, which ?? alone would let
  // through.
  const color = highlight?.color?.trim() || fallbackColor;
  switch (highlight?.style ?? DEFAULT_HIGHLIGHT_STYLE) {
    case 'bold':
      return { fontWeight: '900' };
    case 'textColor':
      return { color, fontWeight: 'bold' };
    // Takes the default style and also a style that isn't known, so a row is still highlighted.
    default:
      return { backgroundColor: hexWithOpacity(color, HIGHLIGHT_ROW_ALPHA), fontWeight: 'bold' };
  }
}

/** A section's own title and icon in place of those that its type has. */
export function resolveSectionMeta<T extends { label: string; icon: string }>(
  meta: T,
  { label, icon }: Pick<PriceTableBlockSection, 'label' | 'icon'>,
): T {
  // Trimmed first, so that a title of mere spaces doesn't hide the one of the type.
  const own = { label: label?.trim(), icon: icon?.trim() };
  if (!own.label && !own.icon) return meta;
  // Label and icon are replaced independently: a section with only a title keeps the icon of its
  // type.
  return { ...meta, ...(own.label && { label: own.label }), ...(own.icon && { icon: own.icon }) };
}
