import * as v from 'valibot';

import { PAGE_NAMES } from '../../service/shop/pages';
import type { StandIn } from '../../service/StandIn';
import { definePage, tellScreens } from '../Page';

const ContentSchema = v.picklist(['playlist', 'price_table', 'no_page', ...PAGE_NAMES]);

/** Chooses what the screens show beside their playlists, and changes prices. */
export const shopPage = definePage({
  title: 'Preços e páginas',

  describe: ({ service }) => ({ goods: service.shop.goods }),

  orders: v.variant('order', [
    v.object({ order: v.literal('show'), content: ContentSchema }),
    v.object({
      order: v.literal('price'),
      good: v.string(),
      price: v.pipe(v.string(), v.nonEmpty(), v.transform(Number), v.number(), v.minValue(0)),
    }),
  ]),

  carryOut({ service }, order) {
    if (order.order === 'show') return show(service, order.content);
    service.shop.setPrice(order.good, order.price);
    tellScreens(service, { type: 'price_table_updated', data: { action: 'update' } });
    return tellScreens(service, { type: 'tv_layout_updated', data: {} });
  },
});

function show(service: StandIn, content: v.InferOutput<typeof ContentSchema>): boolean {
  const isPage = content !== 'playlist' && content !== 'price_table';
  if (isPage) {
    service.shop.choosePage(content === 'no_page' ? null : content);
    tellScreens(service, { type: 'tv_layout_updated', data: {} });
  }
  const newMode = isPage ? 'editor' : content;
  return tellScreens(service, { type: 'config_mode_changed', data: { newMode } });
}
