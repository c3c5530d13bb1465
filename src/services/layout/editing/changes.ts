/** What an editor does to the blocks and sections that are there. Nothing changes what it is given. */
import type { LayoutBlock } from '../document/LayoutBlock';
import type { PriceTableBlockSection } from '../document/goods';
import { idealTextColor, parseHexColor } from '../drawing/colors';
import type { Size } from '../drawing/scaling';

/**
 * The name by which the functions below find a section. Where several share a key, the first in
 * the list is the one found.
 */
export const sectionKey = ({ id, sectionType }: Pick<PriceTableBlockSection, 'id' | 'sectionType'>): string =>
  id ?? sectionType;

export function reorderSections(
  sections: readonly PriceTableBlockSection[],
  fromKey: string,
  toKey: string,
): PriceTableBlockSection[] {
  const keys = sections.map(sectionKey);
  const from = keys.indexOf(fromKey);
  const to = keys.indexOf(toKey);
  const moved = sections[from];
  const rest = [...sections];
  // An unknown fromKey gives index -1 and so no section to move. The caller still gets a new
  // array, in the old order.
  if (!moved || to < 0 || from === to) return rest;
  rest.splice(from, 1);
  // The target index was taken before the removal, so a section moved down lands behind the target
  // and one moved up lands before it: in a, b, c, moving a to c gives b, c, a, and moving c to a
  // gives c, a, b.
  rest.splice(to, 0, moved);
  return rest;
}

export function moveItemBetweenSections(
  sections: readonly PriceTableBlockSection[],
  itemId: string,
  fromKey: string,
  toKey: string,
): PriceTableBlockSection[] {
  const source = sections.find((section) => sectionKey(section) === fromKey);
  const target = sections.find((section) => sectionKey(section) === toKey);
  const item = source?.items.find(({ id }) => id === itemId);
  // Also ends a move within one section, which would otherwise lose its row: the source branch
  // below comes first and only removes.
  if (!source || !target || !item || source === target) return [...sections];
  // Numbers rows by their place in the array, not by their former order, so that no gap or
  // duplicate remains after the move.
  const numbered = (section: PriceTableBlockSection, items: PriceTableBlockSection['items']) => ({
    ...section,
    items: items.map((each, order) => ({ ...each, order })),
  });
  return sections.map((section) => {
    // Compared by identity, so a later section with the same key stays untouched.
    if (section === source)
      return numbered(
        source,
        source.items.filter((each) => each !== item),
      );
    // The row goes to the end and is marked as moved by the user.
    if (section === target) return numbered(target, [...target.items, { ...item, userMoved: true }]);
    return section;
  });
}

export function applyBrandThemeToBlock(
  block: LayoutBlock,
  { primary }: { primary: string },
  backgroundColor: string,
): LayoutBlock {
  // A brand colour that can't be read leaves the block as it is, even a text block, whose colour
  // comes from the background and not from the brand.
  if (!parseHexColor(primary)) return block;
  switch (block.type) {
    case 'text':
      return { ...block, props: { ...block.props, color: idealTextColor(backgroundColor) } };
    case 'price_table':
      return { ...block, props: { ...block.props, accentColor: primary } };
    case 'product':
      return { ...block, props: { ...block.props, accentColor: primary } };
    case 'image':
    case 'image_playlist':
      return block;
  }
}

/** Gives the blocks the same share of another canvas. */
export function transformBlocksForOrientation(
  blocks: readonly LayoutBlock[],
  from: Size,
  to: Size,
): readonly LayoutBlock[] {
  if (from.width === to.width && from.height === to.height) return blocks;
  // Width and height grow separately, so a block's proportions change with those of the canvas.
  const growX = to.width / from.width;
  const growY = to.height / from.height;
  return blocks.map((block) => {
    // The size is limited first, because the furthest allowed position depends on it: from 1920 to
    // 960 wide, a block at 1800 with width 400 becomes 200 wide, and its x of 900 is pulled back
    // to 760.
    const width = Math.min(block.width * growX, to.width);
    const height = Math.min(block.height * growY, to.height);
    return {
      ...block,
      width,
      height,
      x: Math.max(0, Math.min(block.x * growX, to.width - width)),
      y: Math.max(0, Math.min(block.y * growY, to.height - height)),
    };
  });
}
