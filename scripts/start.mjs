// Starts the player in a browser beside a simulated television and a stand-in for the service.
import { readFileSync } from 'node:fs';
import path from 'node:path';

import { ensurePackages, root, run } from './setup.mjs';
import { buildPage } from './page.mjs';

const args = process.argv.slice(2);
// Asking how to start it needs neither packages nor a page.
if (args.includes('--help')) {
  process.stdout.write(readFileSync(path.join(root, 'simulator', 'help.txt')));
  process.exit(0);
}
ensurePackages();
buildPage();
process.exit(run('tsx', ['simulator/main.ts', ...args]));
