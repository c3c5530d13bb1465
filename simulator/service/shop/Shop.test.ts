/*
 * Checks that a shop finds its state again in its notes, and that each designed page can be shown.
 * The pages go through the app's own layout reader, so a block that the screen would read
 * differently fails here.
 */
import { expect, test } from 'vitest';

import { extractImageUrls, readLayoutSchema } from '../../../src/services/layout/editorLayoutEngine';
import { mediaFile } from '../media/files';
import { addressed } from '../media/playlists';
import { GOODS } from './goods';
import { PAGE_NAMES, PAGES } from './pages';
import { Shop } from './Shop';

test('what the owner has changed outlives a restart of the service', () => {
  // The map plays the storage that survives: the second shop gets the same one and starts from
  // what the first wrote.
  const notes = new Map<string, string>();
  const shop = new Shop(notes, () => 0);
  shop.setPrice('Picanha', 59.9);
  shop.choosePage('list');
  const restarted = new Shop(notes, () => 0);
  expect(restarted.goods.find(({ id }) => id === 'Picanha')?.price).toBe(59.9);
  expect(restarted.layout('tv')).toEqual(shop.layout('tv'));
});

test.each(PAGE_NAMES)(
  'the page "%s" fits on screens that lie and that stand, and has its pictures',
  (name) => {
    const { variants } = PAGES[name](GOODS);
    for (const variant of Object.values(variants)) {
      const { canvas, blocks } = readLayoutSchema(variant);
      // Reading must neither drop a block nor alter or add a field.
      expect(blocks).toEqual(variant.blocks);
      for (const { x, y, width, height } of blocks) {
        expect(x + width).toBeLessThanOrEqual(canvas.baseWidth);
        expect(y + height).toBeLessThanOrEqual(canvas.baseHeight);
      }
      // Looks each picture up by the name its address leads to, as the media answers do.
      const missing = extractImageUrls(variant).filter((url) => !mediaFile(addressed(new URL(url)).name, 0));
      expect(missing).toEqual([]);
    }
  },
);
