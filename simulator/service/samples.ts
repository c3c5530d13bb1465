/*
 * Builds a fixed price table and a fixed page layout. Each call returns new objects and nothing is
 * stored, so a caller may change what it gets; only the screen's id varies in the price table.
 */
import { MEDIA_ADDRESS } from './media/playlists';

const MADE_AT = '2026-01-05T12:00:00.000Z';

export function samplePriceTable(tvId: string) {
  // Turns names and prices into items in the order they are written, counting ids from 1 but
  // `order` from 0: `Alcatra` becomes `item_bovine_2` with order 1.
  const items = (section: string, prices: Readonly<Record<string, number>>) =>
    Object.entries(prices).map(([name, price], order) => ({
      id: `item_${section}_${order + 1}`,
      name,
      price,
      unit: 'kg',
      isActive: true,
      order,
      createdAt: MADE_AT,
      updatedAt: MADE_AT,
    }));
  return {
    priceTableId: 'pt_amostra',
    tvId,
    sections: {
      bovine: items('bovine', { Picanha: 79.9, Alcatra: 52.9, Contrafilé: 56.5, Costela: 29.9 }),
      pork: items('pork', { Lombo: 27.9, Pernil: 19.9 }),
      poultry: items('poultry', { 'Peito de frango': 22.9, 'Coxa e sobrecoxa': 13.9 }),
    },
    createdAt: MADE_AT,
    updatedAt: MADE_AT,
  };
}

/** A page of the layout editor: a picture beside a line of text. */
export function sampleLayout() {
  // Half of a 1920 × 1080 canvas. It has no `x`: the blocks add 0 and 960 and so meet in the
  // middle without overlapping.
  const half = { y: 0, width: 960, height: 1080, rotation: 0 };
  const picture = { src: `${MEDIA_ADDRESS}paes-da-manha.jpg`, objectFit: 'cover' };
  const text = { content: 'Bem-vindo à nossa padaria', fontSize: 64, color: '#ffffff', textAlign: 'center' };
  return {
    docVersion: 2,
    variants: {
      landscape: {
        version: 1,
        canvas: { orientation: 'landscape', backgroundColor: '#101418', promoAnimation: true },
        blocks: [
          { ...half, id: 'image-1', type: 'image', x: 0, zIndex: 1, props: picture },
          { ...half, id: 'text-1', type: 'text', x: 960, zIndex: 2, props: text },
        ],
      },
    },
  };
}
