// Everything that must hold before a change lands.
import { cpSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { buildPage, exportBundle, OFFLINE } from './page.mjs';
import { ensureChromium, ensurePackages, root, run } from './setup.mjs';

ensurePackages();
const chromium = ensureChromium();

const steps = {
  types: () => run('tsc', ['--noEmit']),
  lint: () => run('npm', ['run', '--silent', 'lint']),
  'unit tests': () => run('vitest', ['run']),
  "television's bundle": () => exportBundle('android', path.join(root, 'dist', 'android')),
  "television's package": writeNativeProject,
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

/** Shows a native module with wrong settings. In a copy, since it writes beside what it reads. */
function writeNativeProject() {
  const copy = mkdtempSync(path.join(tmpdir(), 'quenvaris-package-'));
  try {
    for (const name of ['package.json', 'app.config.js', 'assets']) {
      cpSync(path.join(root, name), path.join(copy, name), { recursive: true });
    }
    symlinkSync(path.join(root, 'node_modules'), path.join(copy, 'node_modules'), 'junction');
    return run('expo', ['prebuild', copy, '--platform', 'android', '--no-install'], OFFLINE);
  } finally {
    rmSync(copy, { recursive: true, force: true });
  }
}
