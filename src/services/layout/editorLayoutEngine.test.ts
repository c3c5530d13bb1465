/*
 * Checks the layout rules through their common entry module, from reading odd documents to
 * drawing, prices, products, table sections and the moving of blocks. Most inputs come from the
 * builders, whose ids hold the time and a counter, so the tests count ids or set them by hand
 * instead of expecting a generated one. On objects, toBe demands the very same object, while
 * toEqual and toMatchObject compare content. Fixtures shared by a group are built once and not
 * reset, so a function that changed its input could disturb the tests after it.
 */
import { describe, expect, test } from 'vitest';

import {
  applyPriceChangeToProduct,
  blockContentScale,
  canvasOrientationFromMode,
  collectDivergedScaleItems,
  computeScale,
  effectiveDiscountPercent,
  emptyLayout,
  emptyLayoutDocument,
  extractImageUrls,
  fitText,
  formatPriceBRL,
  hexWithOpacity,
  idealTextColor,
  isLayoutDocument,
  isLayoutSchema,
  makeImageBlock,
  makeImagePlaylistBlock,
  makePriceTableBlock,
  makePriceTableItem,
  makePriceTableSection,
  makeProductBlock,
  makeProductField,
  makeProductItem,
  makeTextBlock,
  moveItemBetweenSections,
  normalizeLayoutDocument,
  paginatePriceTable,
  pickUniqueProduct,
  productMatchKey,
  readLayoutSchema,
  recordPriceChange,
  reorderSections,
  resolveExhibitedProducts,
  resolvePlaylistIndex,
  schemaForOrientation,
  transformBlocksForOrientation,
} from './editorLayoutEngine';

describe('a document', () => {
  // A bare schema with canvas and blocks, not yet a document with variants.
  const upright = { ...emptyLayout('portrait'), blocks: [makeTextBlock()] };

  test('of one variant, as they were once, is shown on screens of both orientations', () => {
    const document = normalizeLayoutDocument(upright);
    // The schema goes under its own orientation, and the other one is filled with an empty layout.
    expect(document.variants).toEqual({ landscape: emptyLayout(), portrait: upright });
    // The landscape variant has no blocks, so the portrait one is handed out in its place,
    // uncopied.
    expect(schemaForOrientation(document, 'landscape')).toBe(upright);
    // With nothing on either side, the orientation asked for decides.
    expect(schemaForOrientation(emptyLayoutDocument(), 'portrait').canvas.orientation).toBe('portrait');
  });

  test('is told from what else a server may send', () => {
    // The last two come close: one has a version but no variants in it, the other has both keys of
    // a schema but no list of blocks.
    const others = [null, 5, 'text', {}, [], { docVersion: 1, variants: {} }, { canvas: {}, blocks: 'none' }];
    for (const value of others) {
      expect([isLayoutDocument(value), isLayoutSchema(value)]).toEqual([false, false]);
      expect(normalizeLayoutDocument(value)).toEqual(emptyLayoutDocument());
    }
    expect(isLayoutDocument(emptyLayoutDocument()) && isLayoutSchema(upright)).toBe(true);
  });

  test('that is odd keeps what can be drawn of it', () => {
    // Damage of several kinds at once: entries that can't be blocks, values of the wrong type, a
    // repeated id and missing ids.
    const odd = {
      canvas: null,
      blocks: [
        null,
        { type: 'video', id: 'a' },
        {
          type: 'text',
          id: 'a',
          x: 'left',
          width: -5,
          props: { content: 'Oi', fontSize: null, fontWeight: 700 },
        },
        { type: 'text', id: 'a' },
        {
          type: 'price_table',
          props: {
            sections: [
              null,
              {
                items: [
                  { name: 'Lombo', price: 'a combinar' },
                  { name: 'Pernil', price: 5 },
                ],
              },
            ],
          },
        },
        {
          type: 'product',
          props: { products: [{ name: { value: 'Pão' }, priceAfter: { value: '12', visible: true } }] },
        },
      ],
    };
    const { canvas, blocks } = readLayoutSchema(odd);
    expect(canvas.backgroundColor).toBe('#000000');
    // Two of the six entries go, the null and the unknown type 'video'; the rest keep their order.
    expect(blocks.map(({ type }) => type)).toEqual(['text', 'text', 'price_table', 'product']);
    // Two blocks share the id 'a' and two have none, yet four different ids must come out.
    expect(new Set(blocks.map(({ id }) => id)).size).toBe(4);
    // What can't be used falls back to a default, field by field, so the good content survives.
    // The numeric weight 700 is kept as text.
    expect(blocks[0]).toMatchObject({
      x: 100,
      width: 400,
      props: { content: 'Oi', fontSize: 48, fontWeight: '700' },
    });
    // toMatchObject compares the length of arrays too, so this also proves that the null section
    // and the row with a price in words are gone.
    expect(blocks[2]).toMatchObject({
      props: {
        sections: [{ sectionType: 'other', items: [{ name: 'Pernil', unit: 'kg', isActive: true }] }],
      },
    });
    // A price that nobody has written isn't zero.
    expect(blocks[3]).toMatchObject({
      props: { products: [{ name: { visible: true }, priceAfter: { visible: false } }] },
    });
    expect(readLayoutSchema({ blocks: 'none' }).blocks).toEqual([]);
  });

  test('tells which pictures it needs', () => {
    const playlist = makeImagePlaylistBlock();
    // A hidden picture is still expected in the list below.
    const product = makeProductItem({ imageUrl: makeProductField('p', false) });
    const card = makeProductBlock();
    const blocks = [
      makeImageBlock('a'),
      { ...playlist, props: { ...playlist.props, mediaUrls: ['b', '', 'a'] } },
      { ...card, props: { ...card.props, products: [makeProductItem(), product] } },
      makeTextBlock(),
    ];
    const canvas = { ...emptyLayout().canvas, backgroundImage: 'bg' };
    // The background comes first, then the blocks in their order. Empty sources drop out, both the
    // playlist's and the blank product's, but 'a' stays twice: the list isn't freed of duplicates.
    expect(extractImageUrls({ version: 1, canvas, blocks })).toEqual(['bg', 'a', 'b', 'a', 'p']);
  });
});

describe('the drawing', () => {
  test('takes the upright canvas only for a screen that is turned by a quarter', () => {
    // The modes read contrary to the canvases: those named landscape take the portrait canvas, and
    // the others, null included, take landscape.
    const modes = ['portrait', 'portrait_inverted', 'landscape', 'landscape_inverted', null];
    expect(modes.map(canvasOrientationFromMode)).toEqual([
      'landscape',
      'landscape',
      'portrait',
      'portrait',
      'landscape',
    ]);
  });

  test('fits the whole canvas into any area', () => {
    // 1280 / 1920 is 2 / 3, and the area has the canvas's proportions, so no bars are left at the
    // sides.
    expect(computeScale(1280, 720, { orientation: 'landscape' })).toMatchObject({ scale: 2 / 3, offsetX: 0 });
    // A base width of 0 is no length, so the standard 1080 by 1920 is used. The height decides:
    // 1080 / 1920 = 0.5625, the width becomes 607.5, and (1920 - 607.5) / 2 = 656.25 remains on
    // each side.
    expect(computeScale(1920, 1080, { orientation: 'portrait', baseWidth: 0 })).toEqual({
      scale: 0.5625,
      offsetX: 656.25,
      offsetY: 0,
      renderedWidth: 607.5,
      renderedHeight: 1080,
    });
  });

  test('scales what a block holds with the block', () => {
    // Width alone doesn't enlarge the content, because the smaller ratio counts and that one is 1.
    // The tiny block comes to 0.1, the least that blockContentScale lets through, and 0.1 * 0.5 =
    // 0.05.
    const sizes = [makeTextBlock({ width: 800 }), makeTextBlock({ width: 40, height: 8 })];
    expect(sizes.map((block) => blockContentScale(block, 0.5))).toEqual([0.5, 0.05]);
  });

  // In turn: 40 units are left and 40 / 1.25 = 32 fits; nothing is left after the padding, so the
  // font stays; 12 / 1.25 = 9.6; 8 / 1.25 = 6.4 is raised to the smallest font, 8.
  test.each([
    [40, 50, 5, 32],
    [40, 10, 5, 40],
    [20, 12, 0, 9.6],
    [20, 8, 0, 8],
  ])('fits one line of %i into a box of %i with a padding of %i', (size, height, padding, fitted) => {
    expect(fitText(size, height, padding)).toEqual({ fontSize: fitted, lineHeight: fitted * 1.25 });
  });

  test('tells whose turn it is from the time that has passed', () => {
    // With three entries of 1000 ms, 2500 ms falls into the third turn, 3500 ms starts the round
    // again, and a time before the beginning counts as 0. A single entry stays at 0 whatever the
    // time.
    const indexes = [2500, 3500, -1].map((elapsed) => resolvePlaylistIndex(3, 1000, elapsed));
    expect([...indexes, resolvePlaylistIndex(1, 1000, 5000)]).toEqual([2, 0, 0, 0]);
  });

  test('mixes colours, and leaves those that it does not know', () => {
    // 0.28 * 255 is about 71, which is 47 in hexadecimal. Full transparency becomes a keyword, and
    // a name that isn't hexadecimal comes back unchanged.
    const colors = [
      hexWithOpacity('#e74c3c', 0.28),
      hexWithOpacity('#000000', 0),
      hexWithOpacity('red', 0.5),
    ];
    expect(colors).toEqual(['#e74c3c47', 'transparent', 'red']);
    // The short form '#fff' is understood; an unreadable background gets the same white text as a
    // black one.
    expect(['#fff', '#000000', 'mist'].map(idealTextColor)).toEqual(['#111111', '#ffffff', '#ffffff']);
  });
});

describe('prices', () => {
  // Minutes after a fixed noon in UTC, so the ages of entries don't depend on the clock or the
  // time zone.
  const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 12, minute)).toISOString();

  test('keep a short history without readings that repeat or correct one another', () => {
    const first = [{ price: 10, at: at(0), source: 'editor' }];
    const prices = (price: number, time: string) =>
      recordPriceChange(first, price, 'scale', time).map((entry) => entry.price);
    // 0.004 lies within the tolerance, so not even a new array is made.
    expect(recordPriceChange(first, 10.004, 'scale', at(1))).toBe(first);
    // Two minutes are inside the window of five, so 12 replaces 10; after six minutes, in the next
    // line, it is added.
    expect(prices(12, at(2))).toEqual([12]);
    expect(prices(12, at(6))).toEqual([10, 12]);
    // A time that can't be parsed gives an age of NaN, which fails both comparisons, so the entry
    // is added and nothing is overwritten.
    expect(prices(12, 'ontem')).toEqual([10, 12]);
    // A negative price is recorded as 0.
    expect(prices(-3, at(6))).toEqual([10, 0]);
    // The history is already full, and the new entry comes 23 minutes after the newest, so it is
    // added and the oldest price, 0, falls out.
    const many = Array.from({ length: 8 }, (_, i) => ({ price: i, at: at(i), source: '' }));
    expect(recordPriceChange(many, 20, '', at(30)).map(({ price }) => price)).toEqual([
      1, 2, 3, 4, 5, 6, 7, 20,
    ]);
  });

  test('make an offer when the one before was higher', () => {
    const product = makeProductItem({ priceHistory: [{ price: 10, at: at(0), source: 'editor' }] });
    // From 10 to 7.5 is a quarter less, hence the 25 below. Only the source 'scale' sets
    // scalePrice.
    const cheaper = applyPriceChangeToProduct(product, 7.5, 'scale', at(30));
    expect(cheaper).toMatchObject({ scalePrice: 7.5, priceBefore: { value: 10, visible: true } });
    expect(effectiveDiscountPercent(cheaper)).toBe(25);
    // The last other price is now 7.5, lower than 9, so the offer ends. The former price keeps its
    // value 10 but is hidden, and the editor's change leaves the scale price alone.
    const dearer = applyPriceChangeToProduct(cheaper, 9, 'editor', at(60));
    expect(dearer).toMatchObject({ scalePrice: 7.5, priceBefore: { value: 10, visible: false } });
    expect(effectiveDiscountPercent(dearer)).toBe(0);
    // A visible discount above 0 that was set by hand wins over the 25 computed from the prices.
    expect(effectiveDiscountPercent({ ...cheaper, discountPercent: makeProductField(30) })).toBe(30);
  });

  test('are written as in Brazil', () => {
    // Thousands get no separator. 0.125 is exact in binary and rounds up, while 1.005 is stored
    // slightly below its written value and rounds down.
    expect([12.5, 1234.5, 0.125, 1.005].map(formatPriceBRL)).toEqual([
      'R$ 12,50',
      'R$ 1234,50',
      'R$ 0,13',
      'R$ 1,00',
    ]);
  });

  test('that differ from the scale are listed once for each name', () => {
    const table = makePriceTableBlock();
    // The second row has no scale price, so it can't differ from one.
    const items = [makePriceTableItem({ name: 'Picanha ', price: 5, scalePrice: 6 }), makePriceTableItem()];
    const sections = [makePriceTableSection('bovine', items)];
    const card = makeProductBlock();
    // Both products cost 0 against 3 on the scale. The first repeats the table's name but for case
    // and a space, so it must not be listed again.
    const products = ['picanha', 'Pão'].map((name) =>
      makeProductItem({ name: makeProductField(name), scalePrice: 3 }),
    );
    const balanceSync = { enabled: true };
    const found = collectDivergedScaleItems({
      landscape: {
        ...emptyLayout(),
        blocks: [{ ...table, props: { ...table.props, sections, balanceSync } }],
      },
      portrait: { ...emptyLayout(), blocks: [{ ...card, props: { ...card.props, products, balanceSync } }] },
    });
    // Names come out as written, trailing space included; only the comparison trims them.
    expect(found.map(({ name, order }) => [name, order])).toEqual([
      ['Picanha ', 0],
      ['Pão', 1],
    ]);
  });
});

describe('products', () => {
  // One product of a category, one without any, and one whose picture is a mere space and so
  // counts as missing.
  const [beef, bread, hidden] = ['bovine', undefined, 'pork'].map((category, i) =>
    makeProductItem({ id: `${i}`, category, imageUrl: makeProductField(i < 2 ? 'p.jpg' : ' ') }),
  );
  // Destructuring may yield undefined by type; the empty array drops such a value and narrows the
  // rest.
  const all = [beef, bread, hidden].flatMap((product) => product ?? []);
  const shown = (choice: Parameters<typeof resolveExhibitedProducts>[1]) =>
    resolveExhibitedProducts(all, { hideMissingImage: true, ...choice }).map(({ id }) => id);

  test('are chosen by category, and all are shown when there is none of it', () => {
    // A product without a category counts as 'other'.
    expect(shown({ categoryFilter: ['other'] })).toEqual(['1']);
    expect(shown({ categoryFilter: ['other'], syncCategory: 'bovine' })).toEqual(['0']);
    // No product is poultry, so the whole list is taken, and only then does the one without a
    // picture drop out.
    expect(shown({ syncCategory: 'poultry' })).toEqual(['0', '1']);
    // Pork does exist, so there is no falling back to the whole list; its only product then goes
    // for want of a picture.
    expect(shown({ syncCategory: 'pork' })).toEqual([]);
  });

  test('take turns, each block at its own place', () => {
    // (2 + 2) % 3 is 1. For -1 the remainder is negative, and adding the count brings it to 2.
    const indexes = [pickUniqueProduct(all, 2, 2), pickUniqueProduct(all, -1, 0)].map(
      (picked) => picked?.index,
    );
    // A count of 0 makes the index NaN, which finds no product, hence null.
    expect([...indexes, pickUniqueProduct([], 0, 0)]).toEqual([1, 2, null]);
  });

  test('are known by their names, however these are written', () => {
    // Accents and case go, and hyphens and repeated spaces become one space. A name of punctuation
    // alone leaves an empty key.
    expect([' Pão-de-Queijo ', 'AÇÚCAR  Cristal', '...'].map(productMatchKey)).toEqual([
      'pao de queijo',
      'acucar cristal',
      '',
    ]);
  });
});

describe('the sections of a table', () => {
  // Out of order on purpose: paging has to sort by order, while moving a row goes by the place in
  // the array.
  const items = [3, 1, 2].map((order) => makePriceTableItem({ id: `${order}`, order }));
  const [a, b, c] = [
    makePriceTableSection('a', items),
    makePriceTableSection('b'),
    makePriceTableSection('c'),
  ];
  const sections = [a, b, c].flatMap((section) => section ?? []);

  test('are cut into pages that hold rows of one section only', () => {
    const pages = (size: number) =>
      paginatePriceTable(sections, size).map((page) => page.items.map(({ order }) => order));
    // 2.7 is cut to 2 rows a page. The sections b and c have no rows and so no pages.
    expect(pages(2.7)).toEqual([[1, 2], [3]]);
    // A size of 0 is raised to 1.
    expect(pages(0)).toEqual([[1], [2], [3]]);
  });

  test('move to another place, and rows to another section', () => {
    const types = (from: string, to: string) =>
      reorderSections(sections, from, to)
        .map(({ sectionType }) => sectionType)
        .join('');
    // An unknown target leaves the order as it was.
    expect([types('a', 'c'), types('c', 'a'), types('a', 'x')]).toEqual(['bca', 'cab', 'abc']);
    const [source, target] = moveItemBetweenSections(sections, '1', 'a', 'b');
    // The rows that stay are numbered by their place in the array, so '3' comes before '2'
    // although its order was higher.
    expect(source?.items.map(({ id, order }) => [id, order])).toEqual([
      ['3', 0],
      ['2', 1],
    ]);
    expect(target?.items).toMatchObject([{ id: '1', order: 0, userMoved: true }]);
    // The row that was handed in still has its old order; only copies were numbered.
    expect(items[1]?.order).toBe(1);
  });
});

test('a new block takes the place of another one, and nothing else of it', () => {
  const text = makeTextBlock({ x: 5 });
  // The whole text block serves as overrides, so its id and place carry over, while type and props
  // stay those of a price table. Spreading text here also replaces the generated id, which would
  // differ between two calls.
  expect(makePriceTableBlock(text)).toEqual({
    ...makePriceTableBlock(),
    ...text,
    type: 'price_table',
    props: makePriceTableBlock().props,
  });
});

test('blocks keep their share of another canvas, and stay inside it', () => {
  // Halving the width gives 200 and an x of 900, which would reach past 960, so x is held at 960 -
  // 200 = 760. The height of the canvas is the same, so y and height stay.
  const block = makeTextBlock({ x: 1800, y: 100, width: 400, height: 80 });
  const [moved] = transformBlocksForOrientation(
    [block],
    { width: 1920, height: 1080 },
    { width: 960, height: 1080 },
  );
  expect(moved).toMatchObject({ x: 760, y: 100, width: 200, height: 80 });
});
