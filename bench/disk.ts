import path from 'node:path';

import { startVitest } from 'vitest/node';

import type { QuietHour } from './disk/quietHour';
import type { Figure } from './Figure';

const PAGE_KB = 4;
/** Of the table and of its index, for each write, as measured with SQLite on the writes of such an hour. */
const PAGES_BESIDE_THE_TEXTS = 4;

/** What an hour of quiet playing costs the flash, of which a cheap television has little to spare. */
export async function figures(): Promise<Figure[]> {
  const { itemsShown, writes } = await playForAnHour();
  const pages = writes.map((length) => PAGES_BESIDE_THE_TEXTS + Math.ceil(length / 1024 / PAGE_KB));
  return [
    {
      name: 'Writes of the key-value store in an hour of quiet playing',
      value: writes.length,
      unit: 'writes',
      bare: { what: 'one for each item shown', value: itemsShown },
    },
    {
      name: 'What the database writes for them',
      value: pages.reduce((sum, count) => sum + count, 0) * PAGE_KB,
      unit: 'KB',
      bare: { what: 'the texts alone', value: writes.reduce((sum, length) => sum + length, 0) / 1024 },
    },
  ];
}

/** The fake clock and the drawn player are those of the tests. */
async function playForAnHour(): Promise<QuietHour> {
  const vitest = await startVitest('test', [], {
    root: path.join(import.meta.dirname, '..'),
    include: ['bench/disk/quietHour.ts'],
    watch: false,
    reporters: [{}],
  });
  const [hour] = vitest.state.getTestModules().flatMap((module) => [...module.children.allTests()]);
  const result = hour?.meta().quietHour;
  await vitest.close();
  if (!result) throw new Error(`The hour didn't pass: ${hour?.result().errors?.[0]?.message ?? ''}`);
  return result;
}
