/** Three designed pages, each for screens that lie and for those that stand. */
import {
  defaultCanvasSchema,
  type LayoutBlock,
  type LayoutCanvas,
  type LayoutDocument,
  makeImageBlock,
  makePriceTableBlock,
  makePriceTableItem,
  makePriceTableSection,
  makeProductBlock,
  makeProductField,
  makeProductItem,
  makeTextBlock,
  type PriceTableBlock,
  type ProductBlock,
  type ProductItem,
  type TextBlock,
} from '../../../src/services/layout/editorLayoutEngine';
import { GOODS, type Good } from './goods';

/**
 * The shop also checks its stored state against these names. Without a name that is still stored
 * as the chosen page, that state can't be parsed and the shop doesn't start.
 */
export const PAGE_NAMES = ['board', 'promotion', 'list'] as const;

export type PageName = (typeof PAGE_NAMES)[number];

/**
 * In canvas pixels, from the top left corner.
 */
type Place = readonly [x: number, y: number, width: number, height: number];

const GREEN = '#1f7a4d';
const LIGHT_GREEN = '#8fd694';
const RED = '#c0392b';
const GOLD = '#f2b84b';

/**
 * Each page is a function of the goods, so a layout is built with the prices of the moment. The
 * record type demands a page for each name in `PAGE_NAMES`.
 */
export const PAGES: Readonly<Record<PageName, (goods: readonly Good[]) => LayoutDocument>> = {
  board: (goods) => {
    const title = { content: 'Preços de hoje', color: GOLD };
    const look = { accentColor: GOLD, fontSize: 36 };
    const meat = {
      ...look,
      title: 'AÇOUGUE',
      icon: '🥩',
      sections: sectionsOf(goods, ['bovine', 'pork']),
    };
    const rest = {
      ...look,
      title: 'AVES E MERCEARIA',
      icon: '🛒',
      sections: sectionsOf(goods, ['poultry', 'other']),
    };
    // The landscape blocks come first, then the portrait ones. Lying, the tables stand side by
    // side: 60 + 880 = 940, a gap of 40, then 980 + 880 = 1860, which leaves 60 at the right of
    // 1920. Standing, they are stacked.
    return document(
      { backgroundColor: '#14110e' },
      [text([60, 30, 1800, 120], title), table([60, 170, 880, 870], meat), table([980, 170, 880, 870], rest)],
      [text([60, 30, 960, 120], title), table([60, 170, 960, 830], meat), table([60, 1030, 960, 830], rest)],
    );
  },

  promotion: (goods) => {
    const title = { content: 'Ofertas da semana' };
    const news = {
      content: 'Pão quentinho às 7h, às 10h e às 16h · Frutas colhidas perto daqui · Entregamos no bairro',
      backgroundColor: RED,
      backgroundOpacity: 1,
      marquee: true,
    };
    // Found by name, so renaming this good in the list would leave the image without its picture.
    // The same holds for the two offers below.
    const bread = goods.find(({ name }) => name === 'Pão francês')?.picture ?? '';
    // A product block with a single good in it. `productsOf` decides whether the former price
    // shows.
    const offer = (name: string) => ({
      products: productsOf(goods.filter((good) => good.name === name)),
      variant: 'promo-strike',
      accentColor: RED,
      backgroundColor: '#ffffff',
      nameColor: '#222222',
    });
    // The news runs over the full width at the very bottom: 1000 + 80 = 1080 lying, 1830 + 90 =
    // 1920 standing.
    return document(
      { backgroundColor: GREEN },
      [
        text([60, 30, 1800, 140], title),
        image([60, 200, 620, 760], bread),
        product([710, 200, 560, 760], offer('Laranja')),
        product([1300, 200, 560, 760], offer('Uva')),
        text([0, 1000, 1920, 80], news),
      ],
      [
        text([60, 40, 960, 140], title),
        image([60, 210, 960, 620], bread),
        product([60, 870, 465, 900], offer('Laranja')),
        product([555, 870, 465, 900], offer('Uva')),
        text([0, 1830, 1080, 90], news),
      ],
    );
  },

  list: (goods) => {
    const prices = {
      title: 'DO DIA',
      icon: '🍊',
      sections: sectionsOf(goods, ['other']),
      accentColor: LIGHT_GREEN,
      fontSize: 40,
      highlightSync: { enabled: true, style: 'textColor', color: GOLD },
    };
    // Both cards of a page get these same props. `productsOf` keeps only goods with a picture,
    // which are five of the sixteen.
    const card = {
      products: productsOf(goods),
      variant: 'light-card',
      accentColor: GREEN,
      autoPlay: true,
      backgroundColor: '#ffffff',
    };
    return document(
      { backgroundColor: '#dcebd0' },
      [
        table([60, 60, 760, 960], prices),
        product([850, 60, 490, 960], card),
        product([1370, 60, 490, 960], card),
      ],
      [
        table([60, 60, 960, 820], prices),
        product([60, 920, 465, 940], card),
        product([555, 920, 465, 940], card),
      ],
    );
  },
};

/**
 * Hides the browser's global `document` in this module.
 */
function document(
  look: Partial<LayoutCanvas>,
  landscape: readonly LayoutBlock[],
  portrait: readonly LayoutBlock[],
): LayoutDocument {
  // `look` is laid over the default canvas of either orientation, so its fields win. The number in
  // an id is the block's place among all blocks of the variant, not among those of its type;
  // moving a block therefore changes its id.
  const variant = (orientation: LayoutCanvas['orientation'], blocks: readonly LayoutBlock[]) => ({
    version: 1,
    canvas: { ...defaultCanvasSchema(orientation), ...look },
    // The same at each request, as the blocks of a stored page are.
    blocks: blocks.map((block, index) => ({ ...block, id: `${block.type}-${index + 1}` })),
  });
  return {
    docVersion: 2,
    variants: { landscape: variant('landscape', landscape), portrait: variant('portrait', portrait) },
  };
}

const at = ([x, y, width, height]: Place) => ({ x, y, width, height });

/**
 * Text is centred unless `props` says otherwise, as the later spread wins.
 */
function text(place: Place, props: Partial<TextBlock['props']>): TextBlock {
  const block = makeTextBlock(at(place));
  return { ...block, props: { ...block.props, textAlign: 'center', ...props } };
}

function image(place: Place, src: string): LayoutBlock {
  const block = makeImageBlock(src, at(place));
  return { ...block, props: { ...block.props, borderRadius: 24 } };
}

/**
 * The merge is shallow: a nested value such as `highlightSync` replaces the default one as a
 * whole.
 */
function table(place: Place, props: Partial<PriceTableBlock['props']>): PriceTableBlock {
  const block = makePriceTableBlock(at(place));
  return { ...block, props: { ...block.props, ...props } };
}

function product(place: Place, props: Partial<ProductBlock['props']>): ProductBlock {
  const block = makeProductBlock(at(place));
  return { ...block, props: { ...block.props, ...props } };
}

/** The types know meat; what else the shop sells has a title of its own. */
const OWN_TITLES = new Map([['other', { label: 'Frutas e pães', icon: '🧺' }]]);

/**
 * Sections follow the order of `types`, and `order` starts from 0 in each. The own title is spread
 * last to replace what the engine chose; a type without one spreads undefined, which adds nothing.
 */
const sectionsOf = (goods: readonly Good[], types: readonly string[]) =>
  types.map((type) => ({
    ...makePriceTableSection(
      type,
      goods
        .filter(({ section }) => section === type)
        .map(({ id, name, price }, order) => makePriceTableItem({ id, name, price, order })),
    ),
    ...OWN_TITLES.get(type),
  }));

/** Those with a picture. A price that has come down is an offer. */
const productsOf = (goods: readonly Good[]): ProductItem[] =>
  goods.flatMap(({ id, section, name, price, picture, before }) => {
    // An empty list makes `flatMap` leave the good out.
    if (!picture) return [];
    // The former price is the written `before`, else the price in the first list. `Laranja` at
    // 4.99 with 6.49 before is an offer, but no longer once the owner asks 6.99. `Banana` has no
    // `before`: set from 5.79 to 4.99, it becomes an offer against 5.79.
    const former = before ?? GOODS.find((good) => good.id === id)?.price ?? price;
    return makeProductItem({
      id,
      name: makeProductField(name),
      category: section,
      imageUrl: makeProductField(picture),
      priceAfter: makeProductField(price),
      priceBefore: makeProductField(former, price < former),
    });
  });
