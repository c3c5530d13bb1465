// Prints the figures that matter, each beside the same work done without the player's code.
import { ensurePackages, run } from './setup.mjs';

ensurePackages();
process.exit(run('tsx', ['--expose-gc', 'bench/run.ts', ...process.argv.slice(2)]));
