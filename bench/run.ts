import { readdirSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

import type { Figure } from './Figure';

const HELPERS = ['run.ts', 'Figure.ts', 'inVitest.ts'];

function line({ name, value, unit, bare }: Figure): string {
  // How much later something came can be less than nothing.
  const ratio = bare && value > 0 && bare.value > 0 ? `${(value / bare.value).toFixed(1)} ×` : '';
  const beside = bare ? `${ratio.padStart(8)}  ${bare.what}: ${amount(bare.value, unit)}` : '';
  return `${name.padEnd(62)} ${amount(value, unit).padStart(12)} ${beside}`.trimEnd();
}

function amount(value: number, unit: Figure['unit']): string {
  if (unit === 'ms' && value !== 0 && Math.abs(value) < 0.1) return `${(value * 1000).toFixed(1)} µs`;
  return `${value.toFixed(value < 100 ? 1 : 0)} ${unit}`;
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

print('Lower is better. Beside a figure: the same work without the player, in the same run.\n');
for (const theme of themes) {
  const { figures } = (await import(`./${theme}.ts`)) as { figures: () => Promise<Figure[]> };
  for (const figure of await figures()) print(line(figure));
}
// Waits count as work: on a busy machine only what stands side by side can be compared.
const load = os.loadavg().map((average) => average.toFixed(1));
print(
  `\nThe machine's load in the last 1, 5 and 15 minutes: ${load.join(', ')}, on ${os.cpus().length} cores.`,
);
process.exit(0);
