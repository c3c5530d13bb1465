// @vitest-environment happy-dom
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';

import { LayoutPlayer } from '../../src/components/layout/LayoutPlayer';
import {
  emptyLayoutDocument,
  type LayoutDocument,
  makePriceTableBlock,
  makePriceTableItem,
  makePriceTableSection,
  makeProductBlock,
  makeProductField,
  makeProductItem,
} from '../../src/services/layout/editorLayoutEngine';
import { medianMs } from '../Figure';

interface BusyPage {
  rendersAMinute: number;
  turnsAMinute: number;
  priceChangeRenders: number;
  priceChangeMs: number;
  plainChangeMs: number;
}

declare module 'vitest' {
  interface TaskMeta {
    busyPage?: BusyPage;
  }
}

/** The part of React's own record of a component that its developer tools read. */
interface Fiber {
  tag: number;
  flags: number;
  alternate: Fiber | null;
  child: Fiber | null;
  sibling: Fiber | null;
}

/**
 * Runs before the imports: React reads NODE_ENV and looks for the developer tools' hook while it
 * loads, so both must be there by then. The counter is an object because the test reads it later;
 * a bare number would be handed over as a copy of its first value.
 */
const { drawn } = vi.hoisted(() => {
  // Without React's own checks, as on a television.
  process.env['NODE_ENV'] = 'production';
  const FUNCTIONS = new Set([0, 11, 15]);
  const HAS_RUN = 1;
  const drawn = { count: 0 };

  // Walks the siblings in a loop and the children by recursion, and adds one for each function
  // component that is new or has run in this commit.
  function count(fiber: Fiber | null): void {
    for (let each = fiber; each; each = each.sibling) {
      const { alternate: before, tag, flags, child } = each;
      if (FUNCTIONS.has(tag) && (!before || (flags & HAS_RUN) !== 0)) drawn.count += 1;
      // React keeps the same child when it skips a subtree. The flags below would then be those of
      // an earlier commit, and going down would count them again.
      if (!before || before.child !== child) count(child);
    }
  }

  Object.assign(globalThis, {
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_renderer: number, root: { current: Fiber }) => count(root.current),
      onPostCommitFiberRoot: () => undefined,
      onCommitFiberUnmount: () => undefined,
    },
  });
  // The test's browser computes no layout, so the size of a landscape screen is set by hand.
  Object.defineProperties(document.documentElement, {
    clientWidth: { value: 1920 },
    clientHeight: { value: 1080 },
  });
  return { drawn };
});

const PRODUCTS = 60;
const BLOCKS = 6;
const TURN_MS = 5000;
const MINUTE_MS = 60_000;

const names = Array.from({ length: PRODUCTS }, (_, i) => `Produto ${i + 1}`);

function busyDocument(): LayoutDocument {
  const table = makePriceTableBlock({ id: 'table' });
  const rows = names.map((name, order) => makePriceTableItem({ id: name, name, order, price: 10 }));
  table.props.sections = [makePriceTableSection('other', rows)];
  const products = names.map((name) =>
    makeProductItem({
      id: name,
      name: makeProductField(name),
      imageUrl: makeProductField(`https://media.example.com/${name}.jpg`),
    }),
  );
  const cards = Array.from({ length: BLOCKS }, (_, i) => {
    const block = makeProductBlock({ id: `card-${i}` });
    return { ...block, props: { ...block.props, products, autoPlay: true, intervalMs: TURN_MS } };
  });
  const document = emptyLayoutDocument();
  document.variants.landscape.blocks = [table, ...cards];
  return document;
}

/**
 * Elements that have had their load event. Being weak, the set doesn't keep removed pictures
 * alive.
 */
const loaded = new WeakSet<Element>();

/** The test's browser loads none by itself. */
function loadPictures(): void {
  for (const picture of document.querySelectorAll('img')) {
    if (!loaded.has(picture)) picture.dispatchEvent(new Event('load'));
    loaded.add(picture);
  }
}

test('a busy page', async ({ task }) => {
  // Taken before the fake timers replace it: the real one fires without the fake clock and so lets
  // React's queued work run between the steps.
  const { setImmediate: whenIdle } = globalThis;
  vi.useFakeTimers();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const sent = JSON.stringify(busyDocument());
  // As from the server: nothing in it is the same object as before.
  const show = (price: number) => {
    // With a string as its pattern, replace changes the first match only, so one price becomes new
    // and the others stay at 10.
    const document = JSON.parse(sent.replace('"price":10', `"price":${price}`)) as LayoutDocument;
    // Draws before it returns, so a count or a time taken around show covers the whole change.
    flushSync(() => root.render(<LayoutPlayer document={document} />));
  };
  const pass = async (ms: number) => {
    // Steps of 100 ms: a picture that appears waits about that long for its load event, and a turn
    // of 5000 ms takes 50 steps.
    for (let passed = 0; passed < ms; passed += 100) {
      await vi.advanceTimersByTimeAsync(100);
      loadPictures();
      await new Promise((resolve) => whenIdle(resolve));
    }
  };
  const drawnDuring = async (work: () => unknown) => {
    const before = drawn.count;
    await work();
    return drawn.count - before;
  };

  show(10);
  // The first drawing and the time of a first turn are left out of the count.
  await pass(TURN_MS);
  const rendersAMinute = await drawnDuring(() => pass(MINUTE_MS));
  const priceChangeRenders = await drawnDuring(() => show(12.5));
  expect(document.body.textContent).toContain('R$ 12,50');

  // From here on durations are measured, so the clock must be the real one.
  vi.useRealTimers();
  let price = 20;
  // Each of the 15 runs gets a new price, 21 to 35; the same price twice would leave nothing new
  // to show.
  const priceChangeMs = await medianMs(() => show((price += 1)));
  const list = document.body.appendChild(document.createElement('ul'));
  const plainChangeMs = await medianMs(() => {
    price += 1;
    const { variants } = JSON.parse(sent.replace('"price":10', `"price":${price}`)) as LayoutDocument;
    const [table] = variants.landscape.blocks;
    const rows = table?.type === 'price_table' ? table.props.sections.flatMap(({ items }) => items) : [];
    list.innerHTML = rows.map(({ name, price }) => `<li>${name} <b>R$ ${price.toFixed(2)}</b></li>`).join('');
  });

  // Six blocks with 12 turns each in a minute make 72 turns.
  task.meta.busyPage = {
    rendersAMinute,
    turnsAMinute: (BLOCKS * MINUTE_MS) / TURN_MS,
    priceChangeRenders,
    priceChangeMs,
    plainChangeMs,
  };
}, 120_000);
