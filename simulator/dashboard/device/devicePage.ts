/*
 * Shows the state of the simulated television itself and changes it through form orders. The
 * describe half reads the television's fields into texts for the page, and carryOut maps each
 * checked order to one call or assignment on the same object. The next state request therefore
 * shows what an order changed.
 */
import * as v from 'valibot';

import { SCENES } from '../../../src/platform/browser/protocol';
import { definePage } from '../Page';

/**
 * Form fields arrive as texts: "3" becomes 3, while "abc" becomes NaN and "1.5" stays a fraction,
 * and both are refused. An empty field becomes 0, so the range after it decides: freeze refuses 0,
 * date accepts it.
 */
const WholeNumber = v.pipe(v.string(), v.transform(Number), v.integer());

/** What happens to a television in a shop, apart from its network and its server. */
export const devicePage = definePage({
  title: 'Aparelho',

  describe({ device: { television } }) {
    const { scene, letsPlayerReturn, light, watchdog, dateAheadMs } = television;
    // The keys are what data-show names in the HTML. The answers "yes" and "no" are the same words
    // that the "return" order accepts, so one select can both show and send them.
    return {
      scene,
      isAllowed: letsPlayerReturn ? 'yes' : 'no',
      light: light.isKept ? 'O player a mantém acesa.' : 'Apagaria em alguns minutos.',
      restarts: watchdog.restarts,
      date: new Date(Date.now() + dateAheadMs).toLocaleString('pt-BR'),
    };
  },

  orders: v.variant('order', [
    v.object({ order: v.literal('scene'), scene: v.picklist(SCENES) }),
    v.object({ order: v.literal('return'), isAllowed: v.picklist(['yes', 'no']) }),
    v.object({ order: v.literal('forgetLight') }),
    v.object({ order: v.literal('freeze'), times: v.pipe(WholeNumber, v.minValue(1), v.maxValue(3)) }),
    v.object({ order: v.literal('flicker') }),
    v.object({
      order: v.literal('date'),
      days: v.pipe(WholeNumber, v.minValue(-20_000), v.maxValue(20_000)),
    }),
  ]),

  carryOut({ device: { television } }, order) {
    switch (order.order) {
      case 'scene':
        television.show(order.scene);
        break;
      case 'return':
        television.letsPlayerReturn = order.isAllowed === 'yes';
        break;
      case 'forgetLight':
        television.light.forget();
        break;
      case 'freeze':
        television.freeze(order.times);
        break;
      case 'flicker':
        television.flickerInternet();
        break;
      case 'date':
        television.setDate(order.days);
        break;
    }
    // These orders act on the television directly and need no connected screen, so there is no
    // case of reaching nobody.
    return true;
  },
});
