import * as v from 'valibot';

import type { DeviceProcess } from '../device';
import type { Message } from '../service/Message';
import type { StandIn } from '../service/StandIn';

/** What the pages of the dashboard show and change. */
export interface Simulated {
  device: DeviceProcess;
  service: StandIn;
}

/**
 * One subject of the dashboard. A further page takes three steps, and `updates/` is the example:
 *
 * 1. a folder with `page.html`, which holds the sections of the page, and nothing around them;
 * 2. beside it a `definePage`, which says what the page shows and what it can have done;
 * 3. a row in the table of `pages.ts`, under the folder's name.
 *
 * No page needs a script of its own. `page.js` sends a form with `data-order="NAME"` as the order of that name, says
 * `data-failure` when that reached nobody, and keeps every element with `data-show="FIELD"` at that field of what
 * `describe` gives: a text, a list, the choice of a `select`, or the address of a picture.
 */
export interface Page {
  /** Leads to the page from all the others. */
  title: string;
  /** Asked every second while the page is open; travels as JSON. */
  describe(simulated: Simulated): object;
  /** False when the order reached nobody, null when it is none of this page's. */
  takeOrder(simulated: Simulated, order: unknown): boolean | null;
}

/** A form's fields come as texts, beside `order`, its name. */
export function definePage<const Schema extends v.GenericSchema>(
  page: Pick<Page, 'title' | 'describe'> & {
    orders: Schema;
    carryOut(simulated: Simulated, order: v.InferOutput<Schema>): boolean;
  },
): Page {
  return {
    title: page.title,
    describe: (simulated) => page.describe(simulated),
    takeOrder(simulated, order) {
      const checked = v.safeParse(page.orders, order);
      return checked.success ? page.carryOut(simulated, checked.output) : null;
    },
  };
}

/** Sends a message to every screen that is connected. False when none is. */
export function tellScreens(service: StandIn, message: Message): boolean {
  return service.screens.all().filter(({ tvId }) => service.send(tvId, message)).length > 0;
}
