/*
 * Turns the measurements of one Vitest test into three figures, each beside a simpler counterpart.
 * The test runs in a browser-like environment and hands its numbers over through the task's meta.
 */
import type { Figure } from './Figure';
import { runInVitest } from './inVitest';
import type {} from './layout/busyPage';

/** What a designed page costs while nobody touches it, and when somebody changes a price. */
export async function figures(): Promise<Figure[]> {
  const { busyPage } = await runInVitest('bench/layout/busyPage.tsx');
  // The field is optional in the meta's type, so a test that passes without setting it ends here.
  if (!busyPage) throw new Error('The page has left no figures.');
  const { rendersAMinute, turnsAMinute, priceChangeMs, plainChangeMs, priceChangeRenders } = busyPage;
  return [
    {
      name: 'Components drawn in a minute, 60 products and six rotating blocks',
      value: rendersAMinute,
      unit: 'renders',
      bare: { what: 'one for each turn of a block', value: turnsAMinute },
    },
    {
      name: 'Components drawn for a new price',
      value: priceChangeRenders,
      unit: 'renders',
      bare: { what: 'its text alone', value: 1 },
    },
    {
      name: 'From the document with a new price to the page',
      value: priceChangeMs,
      unit: 'ms',
      bare: { what: 'a plain page that writes all its prices anew', value: plainChangeMs },
    },
  ];
}
