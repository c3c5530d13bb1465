import { readFileSync } from 'node:fs';
import path from 'node:path';

import { chromium, type Browser } from 'playwright-core';
import { renderToStaticMarkup } from 'react-dom/server';
import { Dimensions, StyleSheet } from 'react-native-web';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { LayoutPlayer } from '../src/components/layout/LayoutPlayer';
import {
  emptyLayoutDocument,
  makeImageBlock,
  makePriceTableBlock,
  makePriceTableItem,
  makePriceTableSection,
  makeImagePlaylistBlock,
  makeTextBlock,
  type TextBlock,
} from '../src/services/layout/editorLayoutEngine';

const SENTENCE =
  'Pão de queijo quentinho a cada quinze minutos, todos os dias, até as dez da noite. Venha provar!';

/** In design pixels. What a text block holds grows with it: at this width it has the size that the designer chose. */
const TEXT_WIDTH = 400;

/** The same sentence in many sizes, so that many lines just fit or just don't. */
const texts: TextBlock[] = Array.from({ length: 40 }, (_, i) => {
  const width = TEXT_WIDTH * (0.5 + (i % 8) * 0.1);
  const place = { x: (i % 4) * 265, y: Math.floor(i / 4) * 105, width, height: 300 };
  const block = makeTextBlock({ ...place, id: `${i}` });
  const textAlign = (['left', 'center', 'right'] as const)[i % 3] ?? 'left';
  const props = {
    ...block.props,
    content: `${i}: ${SENTENCE}`,
    fontSize: 20 + i,
    textScale: 'medium',
    textAlign,
  };
  return { ...block, props };
});

const ROWS = 24;
const table = makePriceTableBlock({ x: 250, y: 100 });
const rows = Array.from({ length: ROWS }, (_, order) => makePriceTableItem({ price: order + 1, order }));
Object.assign(table.props, {
  sections: [makePriceTableSection('other', rows)],
  showHeader: false,
  textScale: 'medium',
  fontSize: 18,
});

const others = [
  makeImageBlock('', { x: 33, y: 77, rotation: 30 }),
  table,
  makeImagePlaylistBlock({ x: 500, y: 333 }),
];
const blocks = [...others, ...texts].map((block) => ({ ...block, zIndex: 1 }));

let browser: Browser;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: String(process.env['CHROMIUM'] ?? '/usr/bin/chromium') });
});

afterAll(() => browser.close());

interface Window {
  width: number;
  height: number;
  /** How many of the television's own pixels a unit has. */
  scale: number;
}

function drawnByPlayer(window: Window): string {
  Dimensions.set({ window, screen: window });
  const isUpright = window.height > window.width;
  const document = emptyLayoutDocument();
  document.variants[isUpright ? 'portrait' : 'landscape'].blocks = blocks;
  const html = renderToStaticMarkup(<LayoutPlayer document={document} />);
  return `<style>${StyleSheet.getSheet().textContent}</style><div id="page" style="display: flex">${html}</div>`;
}

/** The same by hand: everything at its place, in the designer's own numbers. */
function drawnPlainly({ width, height }: Window): string {
  const scale = Math.max(width, height) / 1920;
  const px = (length: number) => `${length * scale}px`;
  const place = ({ x, y, width, height, rotation }: (typeof blocks)[number]) =>
    `position: absolute; left: ${px(x)}; top: ${px(y)}; width: ${px(width)}; height: ${px(height)};
     transform: rotate(${rotation}deg); box-sizing: border-box;`;
  const rowHeight = 18 * 1.17 + 13;
  const firstRow = 2 + 16 * 1.17 + 8;
  const prices = rows.map(
    ({ price }, i) =>
      `<div style="position: absolute; right: 0; top: ${px(firstRow + i * rowHeight)}; height: ${px(rowHeight - 1)};
        display: flex; align-items: center; font-size: ${px(18)}">R$ ${price},00</div>`,
  );
  const frames = blocks.map((block) => {
    if (block.type !== 'text') {
      return `<div style="${place(block)}">${block === blocks[1] ? prices.join('') : ''}</div>`;
    }
    const grown = block.width / TEXT_WIDTH;
    const { content, fontSize, textAlign, padding } = block.props;
    return `<div style="${place(block)} display: flex; flex-direction: column; justify-content: center;
      padding: ${px(padding * grown)}; text-align: ${textAlign};
      font: bold ${px(fontSize * grown)}/1.25 Roboto"><div>${content}</div></div>`;
  });
  return `<div id="page"><div><div>${frames.join('')}</div></div></div>`;
}

async function look(html: string, { width, height, scale }: Window) {
  const page = await browser.newPage({ viewport: { width, height }, deviceScaleFactor: scale });
  await page.setContent(`<style>${FONT} body { margin: 0 } #page { height: 100vh }</style>${html}`);
  const seen = await page.evaluate(async () => {
    await document.fonts.ready;
    const frames = [...(document.querySelector('#page > div > div')?.children ?? [])].map((frame) => {
      const { left, top, right, bottom } = frame.getBoundingClientRect();
      return [left, top, right, bottom];
    });
    const texts: { lines: string[]; middle: number }[] = [];
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      const range = document.createRange();
      const lines = new Map<number, string>();
      for (const word of (node.textContent ?? '').matchAll(/\S+/g)) {
        range.setStart(node, word.index);
        range.setEnd(node, word.index + word[0].length);
        const { top } = range.getBoundingClientRect();
        lines.set(top, `${lines.get(top) ?? ''} ${word[0]}`);
      }
      range.selectNode(node);
      const { top, bottom } = range.getBoundingClientRect();
      texts.push({ lines: [...lines.values()], middle: (top + bottom) / 2 });
    }
    return { frames, texts: texts.filter(({ lines }) => /^ (R\$|\d+:)/.test(lines[0] ?? '')) };
  });
  await page.close();
  return seen;
}

const FONT = [400, 700]
  .map((weight) => {
    const name = `node_modules/@fontsource/roboto/files/roboto-latin-${weight}-normal.woff2`;
    const data = readFileSync(path.join(import.meta.dirname, '..', name), 'base64');
    return `@font-face { font-family: Roboto; font-weight: ${weight}; src: url(data:font/woff2;base64,${data}) }`;
  })
  .join('');

test.each<[string, Window]>([
  ['720p', { width: 1280, height: 720, scale: 1 }],
  ['1080p', { width: 1920, height: 1080, scale: 1 }],
  ['1080p, as most televisions report it', { width: 960, height: 540, scale: 2 }],
  ['4K', { width: 3840, height: 2160, scale: 1 }],
  ['upright', { width: 1080, height: 1920, scale: 1 }],
])('a page looks as designed: %s', async (_name, window) => {
  const designed = await look(drawnPlainly(window), window);
  const drawn = await look(drawnByPlayer(window), window);
  expect(drawn.frames).toHaveLength(blocks.length);
  const pixel = 1 / window.scale;
  const distances = drawn.frames.flatMap((frame, i) =>
    frame.map((side, j) => Math.abs(side - (designed.frames[i]?.[j] ?? Infinity))),
  );
  expect(Math.max(...distances)).toBeLessThanOrEqual(pixel);

  expect(drawn.texts).toHaveLength(ROWS + texts.length);
  expect(drawn.texts.map(({ lines }) => lines)).toEqual(designed.texts.map(({ lines }) => lines));
  const shifts = drawn.texts.map(({ middle }, i) =>
    Math.abs(middle - (designed.texts[i]?.middle ?? Infinity)),
  );
  // Lines are whole pixels high: a long text may end up a little off its middle.
  expect(Math.max(...shifts)).toBeLessThanOrEqual(2 * pixel);
});
