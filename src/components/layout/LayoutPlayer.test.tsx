// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import {
  emptyLayoutDocument,
  type LayoutBlock,
  type LayoutDocument,
  makeImagePlaylistBlock,
  makePriceTableBlock,
  makePriceTableItem,
  makePriceTableSection,
  makeProductBlock,
  makeProductField,
  makeProductItem,
  makeTextBlock,
  type ProductBlock,
} from '../../services/layout/editorLayoutEngine';
import * as drawing from './DesignedText';
import { LayoutPlayer } from './LayoutPlayer';

// With spy, the real module goes on working and its exports also record their calls, which lets
// the tests below count how many texts were drawn.
vi.mock('./DesignedText', { spy: true });
/** The test's browser has no size of its own. */
const setWindow = vi.hoisted(() => (clientWidth: number, clientHeight: number) => {
  // Configurable, because a test may set the size again after beforeEach has; redefining a fixed
  // property with another value would throw.
  Object.defineProperties(document.documentElement, {
    clientWidth: { value: clientWidth, configurable: true },
    clientHeight: { value: clientHeight, configurable: true },
  });
  // The new numbers alone tell nobody: whoever keeps the window's size learns of it by this event.
  window.dispatchEvent(new Event('resize'));
});

beforeEach(() => {
  setWindow(1920, 1080);
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));

/**
 * Fills the landscape variant alone, which suits the 1920 by 1080 window that beforeEach sets.
 */
function page(...blocks: LayoutBlock[]): LayoutDocument {
  const document = emptyLayoutDocument();
  document.variants.landscape.blocks = blocks;
  return document;
}

/**
 * Named props replace the defaults and the others stay, so a test states just what it is about.
 */
const table = (props: Partial<ReturnType<typeof makePriceTableBlock>['props']>) => {
  const block = makePriceTableBlock({ id: 'table' });
  return { ...block, props: { ...block.props, ...props } };
};

/**
 * The type is what ties a section to products: it has to equal their category. Rows keep the order
 * of the names.
 */
const section = (type: string, names: readonly string[], price = 10) =>
  makePriceTableSection(
    type,
    names.map((name, order) => makePriceTableItem({ name, order, price })),
  );

/**
 * The name serves as id and as the picture's file name too, so it has to be unique within a test.
 */
const product = (name: string, category: string) =>
  makeProductItem({
    id: name,
    name: makeProductField(name),
    category,
    imageUrl: makeProductField(`https://cdn.example.com/${name}.jpg`),
  });

function card(id: string, props: Partial<ProductBlock['props']>): ProductBlock {
  const block = makeProductBlock({ id });
  return { ...block, props: { ...block.props, ...props } };
}

/** Names on cards are written as given, those in the table in capitals. */
const shown = (...names: string[]) => names.filter((name) => screen.queryByText(name));
/**
 * A lit row has a background colour of its own; an empty string stands for an unlit one. A row
 * that isn't drawn at all makes getByText throw.
 */
const rowOf = (name: string) => screen.getByText(name).parentElement?.style.backgroundColor;

test.each([
  ['landscape', [1920, 1080]],
  ['landscape', [1080, 1920]],
  ['portrait', [1920, 1080]],
  ['portrait', [1080, 1920]],
] as const)(
  'a page made for one way up only (%s) is whole in a window of %j',
  (orientation, [width, height]) => {
    setWindow(width, height);
    const only = emptyLayoutDocument();
    const { baseWidth, baseHeight } = only.variants[orientation].canvas;
    // Near the bottom right corner, where a page drawn too large or shifted would leave the window
    // first.
    const corner = makeTextBlock({ x: baseWidth - 400, y: baseHeight - 80 });
    only.variants[orientation].blocks = [corner];
    render(<LayoutPlayer document={only} />);
    // Nearest first: the block's own frame, then the canvas, then whatever else is positioned
    // around them. Each left and top counts from the next one outwards, so their sum is the place
    // in the window.
    const placed = ancestors(screen.getByText('Texto')).filter(({ style }) => style.left !== '');
    const sum = (side: 'left' | 'top') => placed.reduce((all, { style }) => all + parseFloat(style[side]), 0);
    const [frame, canvas] = placed;
    expect([frame, canvas].every(Boolean)).toBe(true);
    expect(sum('left') + parseFloat(frame?.style.width ?? '')).toBeLessThanOrEqual(width);
    expect(sum('top') + parseFloat(frame?.style.height ?? '')).toBeLessThanOrEqual(height);
    // As large as it can be.
    const { width: drawnWidth = '', height: drawnHeight = '' } = canvas?.style ?? {};
    // A page that keeps its proportions touches the window on one side at least; both are equal
    // only when the shapes match.
    expect([parseFloat(drawnWidth) === width, parseFloat(drawnHeight) === height]).toContain(true);
  },
);

/**
 * From the parent outwards to the root, where parentElement is null and the recursion ends.
 */
function ancestors(element: HTMLElement): HTMLElement[] {
  const { parentElement } = element;
  return parentElement ? [parentElement, ...ancestors(parentElement)] : [];
}

test('cards show different products, turn together whatever the clock says, and light up their rows', async () => {
  const names = ['Picanha', 'Alcatra', 'Costela'];
  const products = names.map((name) => product(name, 'bovine'));
  // This design has no picture to wait for.
  const props = { products, variant: 'price-focus' };
  // Capitals here and none in the products: the exact text tells a row from a card, while the two
  // still have to match for the row to light up.
  const sections = [section('bovine', ['PICANHA', 'ALCATRA', 'COSTELA'])];
  render(<LayoutPlayer document={page(table({ sections }), card('a', props), card('b', props))} />);
  const litRows = () => names.filter((name) => Boolean(rowOf(name.toUpperCase())));
  expect([shown(...names), litRows()]).toEqual([
    ['Picanha', 'Alcatra'],
    ['Picanha', 'Alcatra'],
  ]);

  // Moves the date far back without firing a timer. Turns reckoned from the date would now go
  // wrong; those that count elapsed time come after 8 s as before.
  vi.setSystemTime(new Date('1970-01-01'));
  await pass(8);
  expect([shown(...names), litRows()]).toEqual([
    ['Alcatra', 'Costela'],
    ['Alcatra', 'Costela'],
  ]);
  await pass(8);
  // The cards now show Costela and, starting over, Picanha. The list comes out in the order of
  // names, not of cards.
  expect(shown(...names)).toEqual(['Picanha', 'Costela']);
});

test('a card follows the section that a table shows', async () => {
  const products = [product('Picanha', 'bovine'), product('Lombo', 'pork')];
  const sections = [section('bovine', ['PICANHA']), section('pork', ['LOMBO'])];
  const document = page(
    table({ sections, autoPaginate: true }),
    card('a', { products, variant: 'price-focus', syncWithPriceTable: true }),
  );
  render(<LayoutPlayer document={document} />);
  const everything = ['PICANHA', 'LOMBO', 'Picanha', 'Lombo'];
  expect(shown(...everything)).toEqual(['PICANHA', 'Picanha']);
  // The table turns its page to the pork section, and the card, which holds products of both
  // categories, has to change with it.
  await pass(15);
  expect(shown(...everything)).toEqual(['LOMBO', 'Lombo']);
});

test('a picture stays until the next one can be seen', async () => {
  const block = makeImagePlaylistBlock();
  const mediaUrls = ['https://cdn.example.com/1.jpg', 'https://cdn.example.com/2.jpg'];
  render(<LayoutPlayer document={page({ ...block, props: { ...block.props, mediaUrls } })} />);
  // CachedPicture keeps a picture that is still loading in the tree at opacity 0, set on the
  // element around the img. Counting img elements alone would take it for visible.
  const seen = () =>
    [...document.querySelectorAll('img')]
      .filter((img) => getComputedStyle(img.parentElement ?? img).opacity !== '0')
      .map((img) => img.src);
  // Fired by hand, so the test decides when a picture is ready.
  const load = () =>
    act(async () => document.querySelectorAll('img').forEach((img) => void fireEvent.load(img)));
  await pass(1);
  await load();
  expect(seen()).toEqual([mediaUrls[0]]);
  // At 9 s the second picture is wanted but hasn't loaded, so the first has to be the one in view.
  await pass(8);
  expect(seen()).toEqual([mediaUrls[0]]);
  await load();
  expect(seen()).toEqual([mediaUrls[1]]);
});

test('of a shop’s whole stock, a table draws what can be seen', () => {
  const stock = Array.from({ length: 3000 }, (_, item) => `Item ${item}`);
  // Items 0 to 4 are in both sections and would make queryByText throw for finding two. Item 9 is
  // in the second one alone.
  const sections = [section('bovine', stock.slice(0, 5)), section('other', stock)];
  const drawn = vi.mocked(drawing.DesignedText);
  // Draws of earlier tests would otherwise count.
  drawn.mockClear();
  render(<LayoutPlayer document={page(table({ sections, textScale: 'medium' }))} />);
  expect(shown('SUÍNOS', 'OUTROS', 'Item 9', 'Item 2999')).toEqual(['OUTROS', 'Item 9']);
  // Drawing each of the 3005 rows would take thousands of calls.
  expect(drawn.mock.calls.length).toBeLessThan(100);
});

test('an old price doesn’t come back while the next card waits for its picture', async () => {
  // Ids and pictures stay the same from one call to the next; the price alone differs.
  const receive = (price: number) => {
    const products = ['Picanha', 'Lombo'].map((name) => ({
      ...product(name, 'other'),
      priceAfter: makeProductField(price),
    }));
    return page(card('a', { products }));
  };
  const { rerender } = render(<LayoutPlayer document={receive(10)} />);
  await pass(1);
  rerender(<LayoutPlayer document={receive(12)} />);
  // Eight seconds in all, so the turn to Lombo is due. No load is fired, and Picanha stays beside
  // it, which has to carry the price of 12 and not the one it was first drawn with.
  await pass(7);
  expect(shown('Picanha', 'Lombo')).toEqual(['Picanha', 'Lombo']);
  expect(screen.queryByText('R$ 10,00')).toBeNull();
});

test('a new price has only its own row drawn anew', async () => {
  // Prices run from 0 to 59 with the order, so the replacement below finds its text in row 12; no
  // price such as 120 begins the same way.
  const rows = Array.from({ length: 60 }, (_, order) => makePriceTableItem({ order, price: order }));
  const sections = [makePriceTableSection('other', rows)];
  const sent = JSON.stringify(page(table({ sections }), makeTextBlock()));
  // As from the server: nothing in it is the same object as before.
  const receive = (price: number) =>
    JSON.parse(sent.replace('"price":12', `"price":${price}`)) as LayoutDocument;
  const { rerender } = render(<LayoutPlayer document={receive(12)} />);
  const drawn = vi.mocked(drawing.DesignedText);
  drawn.mockClear();
  // Equal in content though new in every object: comparing by reference would draw the whole page
  // again.
  rerender(<LayoutPlayer document={receive(12)} />);
  expect(drawn).not.toHaveBeenCalled();
  rerender(<LayoutPlayer document={receive(12.5)} />);
  expect(screen.getByText('R$ 12,50')).toBeTruthy();
  // Leaves room for the several texts of one row, but not for the 60 rows.
  expect(drawn.mock.calls.length).toBeLessThan(10);
});
