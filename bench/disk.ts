import type {} from './disk/quietHour';
import type { Figure } from './Figure';
import { runInVitest } from './inVitest';

const PAGE_KB = 4;
/** Of the table and of its index, for each write, as measured with SQLite on the writes of such an hour. */
const PAGES_BESIDE_THE_TEXTS = 4;

/** What an hour of quiet playing costs the flash, of which a cheap television has little to spare. */
export async function figures(): Promise<Figure[]> {
  const { quietHour } = await runInVitest('bench/disk/quietHour.ts');
  if (!quietHour) throw new Error('The hour has left no figures.');
  const { itemsShown, writes } = quietHour;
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
