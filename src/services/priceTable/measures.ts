/** How the full-screen price table is measured, in layout units: the look and the number of rows both follow from it. */
export const PRICE_TABLE_LAYOUT = {
  CONTAINER_PADDING: 20,
  /** The title's line and the gap below it. */
  TABLE_HEADER_HEIGHT: 52,
  SECTION_TITLE_FONT_SIZE: 24,
  SECTION_HEADER_PADDING_BOTTOM: 12,
  SECTION_HEADER_BORDER_WIDTH: 2,
  SECTION_HEADER_MARGIN_BOTTOM: 16,
  ITEM_FONT_SIZE: 18,
  ITEM_PADDING_VERTICAL: 8,
  ITEM_BORDER_WIDTH: 1,
  CARD_PADDING: 20,
  CARD_BORDER_WIDTH: 2,
  ITEMS_GAP: 8,
  GRID_GAP: 16,
} as const;

const L = PRICE_TABLE_LAYOUT;

/** So that the last price is on the board, whatever the television's font. */
const SPARE_ROWS = 2;
const FEWEST_ROWS = 3;
/** Beside a price, less than this leaves a few letters of a name. */
const NARROWEST_CARD = 350;

export const getSectionHeaderHeight = (): number =>
  L.SECTION_TITLE_FONT_SIZE +
  L.SECTION_HEADER_PADDING_BOTTOM +
  L.SECTION_HEADER_BORDER_WIDTH +
  L.SECTION_HEADER_MARGIN_BOTTOM;

export const getItemRowHeight = (): number =>
  L.ITEM_FONT_SIZE + 2 * L.ITEM_PADDING_VERTICAL + L.ITEM_BORDER_WIDTH;

/** What a card needs around its content. */
export const getCardChrome = (): number => 2 * L.CARD_PADDING + 2 * L.CARD_BORDER_WIDTH;

export const calculateCardMinHeight = (items: number): number =>
  getSectionHeaderHeight() +
  getItemRowHeight() * items +
  L.ITEMS_GAP * Math.max(0, items - 1) +
  getCardChrome();

export function calculateMaxItems(cardHeight: number): number {
  const room = cardHeight - getSectionHeaderHeight() - getCardChrome() + L.ITEMS_GAP;
  return Math.max(1, Math.floor(room / (getItemRowHeight() + L.ITEMS_GAP)) - SPARE_ROWS);
}

/** Every card of a screen is as high as the window allows. */
export const cardHeightIn = (windowHeight: number): number =>
  windowHeight - 2 * L.CONTAINER_PADDING - L.TABLE_HEADER_HEIGHT;

export const rowsPerCardIn = (windowHeight: number): number =>
  Math.max(FEWEST_ROWS, calculateMaxItems(cardHeightIn(windowHeight)));

/** Two side by side, unless the window stands and is too narrow for them. */
export function cardsPerPageIn(windowWidth: number, windowHeight: number): number {
  const cardWidth = (windowWidth - 2 * L.CONTAINER_PADDING - L.GRID_GAP) / 2;
  return windowWidth < windowHeight && cardWidth < NARROWEST_CARD ? 1 : 2;
}
