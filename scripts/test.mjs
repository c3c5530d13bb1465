// Everything that must hold before a change lands, or the one step that is named: `npm test journeys`.
import { spawn } from 'node:child_process';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

import { checkPackage } from './package.mjs';
import { buildLogic, buildPage, exportBundle } from './page.mjs';
import { ensureChromium, ensurePackages, giveUp, root, run } from './setup.mjs';

const STEPS = {
  types: () => run('tsc', ['--noEmit']),
  lint: () => run('npm', ['run', '--silent', 'lint']),
  units: () => run('vitest', ['run']),
  bundle: () => exportBundle('android', path.join(root, 'dist', 'android')),
  package: checkPackage,
  page: buildPage,
  logic: buildLogic,
  journeys() {
    buildPage();
    buildLogic();
    return run('vitest', ['run', '--config', 'e2e/vitest.config.ts'], { CHROMIUM: ensureChromium() });
  },
};
/** They run in real time, and want the machine for themselves. */
const LAST = 'journeys';

ensurePackages();
const [wanted] = process.argv.slice(2);
if (wanted) {
  const step = STEPS[wanted] ?? (() => giveUp(`The steps are ${Object.keys(STEPS).join(', ')}.`));
  process.exit(step() ?? 0);
}

ensureChromium();
const failed = [];
const names = Object.keys(STEPS).filter((name) => name !== LAST);
await Promise.all(names.map(perform));
await perform(LAST);

if (failed.length > 0) console.log(`\nFailed: ${failed.join(', ')}`);
console.log(`\n${names.length + 1 - failed.length} passed, ${failed.length} failed`);
process.exit(failed.length === 0 ? 0 : 1);

/** In a process of its own, whose words come in one piece. */
async function perform(name) {
  const start = Date.now();
  const step = spawn(process.execPath, [fileURLToPath(import.meta.url), name], {
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const output = [];
  for (const stream of [step.stdout, step.stderr]) stream.on('data', (part) => output.push(part));
  const code = await new Promise((resolve) => step.on('close', resolve));
  if (code !== 0) failed.push(name);
  console.log(`\n== ${name} (${Math.round((Date.now() - start) / 1000)} s)\n${Buffer.concat(output)}`);
}
