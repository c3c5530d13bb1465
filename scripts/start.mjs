// Starts the player in a browser beside a simulated television and a stand-in for the service.
import { ensurePackages, run } from './setup.mjs';
import { buildPage } from './page.mjs';

const args = process.argv.slice(2);
ensurePackages();
// Asking how to start it needs no page.
if (!args.includes('--help')) buildPage();
process.exit(run('tsx', ['simulator/main.ts', ...args]));
