/** The blocks of a layout: their fields, and what counts where a document leaves one out. */
import * as v from 'valibot';

import { priceTableBlockSectionSchema, productItemSchema } from './goods';
import { flagOr, listOf, maybe, numberOr, oneOfOr, recordOf, sizeOr, textOr } from './reading';

/** The size in design pixels at which a block's content has the scale 1, and the one that new blocks get. */
export const BLOCK_DESIGN_SIZE = {
  text: { width: 400, height: 80 },
  image: { width: 400, height: 300 },
  price_table: { width: 800, height: 900 },
  image_playlist: { width: 600, height: 400 },
  product: { width: 520, height: 720 },
} as const;

export type BlockType = keyof typeof BLOCK_DESIGN_SIZE;

const ACCENT = '#e74c3c';

const FONT_WEIGHTS = [
  'normal',
  'bold',
  '100',
  '200',
  '300',
  '400',
  '500',
  '600',
  '700',
  '800',
  '900',
] as const;

/** A text by which an editor names a setting; what it means is asked where it is used. */
const textScale = textOr('large');
const balanceSync = v.object({ enabled: v.boolean() });

const textProps = recordOf({
  content: textOr(''),
  fontSize: sizeOr(48),
  fontWeight: v.fallback(
    v.pipe(v.union([v.string(), v.number()]), v.transform(String), v.picklist(FONT_WEIGHTS)),
    'bold',
  ),
  color: textOr('#ffffff'),
  textAlign: oneOfOr(['left', 'center', 'right'], 'left'),
  backgroundColor: textOr('transparent'),
  backgroundOpacity: numberOr(0),
  borderRadius: sizeOr(0),
  padding: sizeOr(8),
  textScale,
  marquee: flagOr(false),
  /** In design pixels per second. */
  marqueeSpeed: numberOr(60),
});

const imageProps = recordOf({
  src: textOr(''),
  alt: textOr(''),
  objectFit: oneOfOr(['cover', 'contain', 'fill'], 'cover'),
  borderRadius: sizeOr(0),
  opacity: numberOr(1),
});

const imagePlaylistProps = recordOf({
  mediaUrls: listOf(v.string()),
  intervalMs: numberOr(8000),
  objectFit: oneOfOr(['cover', 'contain'], 'contain'),
});

const priceTableProps = recordOf({
  title: textOr('TABELA DE PREÇOS'),
  icon: textOr('🥩'),
  sections: listOf(priceTableBlockSectionSchema),
  theme: textOr('dark'),
  accentColor: textOr(ACCENT),
  fontSize: sizeOr(25),
  textScale,
  showHeader: flagOr(true),
  autoPaginate: flagOr(false),
  itemsPerPage: numberOr(8),
  rotationIntervalMs: numberOr(15_000),
  balanceSync: v.fallback(v.nullable(balanceSync), null),
  /** How rows look whose product is shown beside the table. */
  highlightSync: maybe(
    v.object({ enabled: flagOr(true), style: maybe(v.string()), color: maybe(v.string()) }),
  ),
});

const productProps = recordOf({
  variant: textOr('classic'),
  products: listOf(productItemSchema),
  autoPlay: flagOr(false),
  intervalMs: numberOr(8000),
  accentColor: textOr(ACCENT),
  textScale,
  /** Follows the category that a paginating price table of the same canvas shows. */
  syncWithPriceTable: maybe(v.boolean()),
  categoryFilter: maybe(v.array(v.string())),
  backgroundColor: maybe(v.string()),
  nameColor: maybe(v.string()),
  descriptionColor: maybe(v.string()),
  promoAnimation: maybe(v.boolean()),
  balanceSync: maybe(balanceSync),
});

/** `x`, `y` and `zIndex` are those of a new block. */
const blockOf = <T extends BlockType, P extends v.GenericSchema>(
  type: T,
  props: P,
  [x, y, zIndex]: readonly [number, number, number],
) =>
  v.object({
    id: textOr(''),
    type: v.literal(type),
    /** The top left corner in design pixels of the canvas. */
    x: numberOr(x),
    y: numberOr(y),
    width: sizeOr(BLOCK_DESIGN_SIZE[type].width),
    height: sizeOr(BLOCK_DESIGN_SIZE[type].height),
    /** In degrees, clockwise, about the centre. */
    rotation: numberOr(0),
    /** Higher is nearer. */
    zIndex: numberOr(zIndex),
    props,
  });

export const blockSchemas = {
  text: blockOf('text', textProps, [100, 100, 1]),
  image: blockOf('image', imageProps, [0, 0, 0]),
  image_playlist: blockOf('image_playlist', imagePlaylistProps, [0, 0, 0]),
  price_table: blockOf('price_table', priceTableProps, [60, 60, 1]),
  product: blockOf('product', productProps, [60, 60, 1]),
};

export type TextBlock = v.InferOutput<typeof blockSchemas.text>;
export type ImageBlock = v.InferOutput<typeof blockSchemas.image>;
export type ImagePlaylistBlock = v.InferOutput<typeof blockSchemas.image_playlist>;
export type PriceTableBlock = v.InferOutput<typeof blockSchemas.price_table>;
export type ProductBlock = v.InferOutput<typeof blockSchemas.product>;

export type LayoutBlock = TextBlock | ImageBlock | ImagePlaylistBlock | PriceTableBlock | ProductBlock;

export const layoutBlocksSchema = listOf(v.variant('type', Object.values(blockSchemas)));
