import { readdirSync } from 'node:fs';
import path from 'node:path';

import type { Figure } from './Figure';

const HELPERS = ['run.ts', 'Figure.ts'];

function line({ name, value, unit, bare }: Figure): string {
  const beside = bare
    ? `${(value / bare.value).toFixed(1)} × ${bare.what} (${bare.value.toFixed(2)} ${unit})`
    : '';
  return `${name.padEnd(64)} ${`${value.toFixed(2)} ${unit}`.padStart(14)}   ${beside}`;
}

const wanted = process.argv.slice(2);
const themes = readdirSync(import.meta.dirname)
  .filter((file) => file.endsWith('.ts') && !HELPERS.includes(file))
  .map((file) => path.basename(file, '.ts'))
  .filter((theme) => wanted.length === 0 || wanted.includes(theme));

const unknown = wanted.filter((theme) => !themes.includes(theme));
if (unknown.length > 0) {
  console.error(`No such figures: ${unknown.join(', ')}.`);
  process.exit(1);
}

// The log of what is measured would drown the figures.
const print = console.log;
console.log = console.info = console.warn = console.error = () => undefined;

for (const theme of themes) {
  const { figures } = (await import(`./${theme}.ts`)) as { figures: () => Promise<Figure[]> };
  for (const figure of await figures()) print(line(figure));
}
process.exit(0);
