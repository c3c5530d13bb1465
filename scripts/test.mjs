// Everything that must hold before a change lands.
import path from 'node:path';

import { buildPage, exportBundle } from './page.mjs';
import { ensureChromium, ensurePackages, root, run } from './setup.mjs';

ensurePackages();
const chromium = ensureChromium();

const steps = {
  types: () => run('tsc', ['--noEmit']),
  lint: () => run('npm', ['run', '--silent', 'lint']),
  'unit tests': () => run('vitest', ['run']),
  "television's bundle": () => exportBundle('android', path.join(root, 'dist', 'android')),
  journeys: () => {
    buildPage();
    return run('vitest', ['run', '--config', 'e2e/vitest.config.ts'], { CHROMIUM: chromium });
  },
};

const failed = [];
for (const [name, step] of Object.entries(steps)) {
  console.log(`\n== ${name}`);
  if (step() !== 0) failed.push(name);
}

if (failed.length > 0) console.log(`\nFailed: ${failed.join(', ')}`);
console.log(`\n${Object.keys(steps).length - failed.length} passed, ${failed.length} failed`);
process.exit(failed.length === 0 ? 0 : 1);
