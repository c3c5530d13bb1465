// Prints the figures that matter, each beside the same work done without the player's code.
import { buildPage } from './page.mjs';
import { ensureChromium, ensurePackages, run } from './setup.mjs';

const themes = process.argv.slice(2);
// As in the shops: a developer's build says more in its log.
const env = { APP_VARIANT: 'production' };
ensurePackages();
// The other figures need no browser.
if (themes.length === 0 || themes.includes('screen')) {
  env.CHROMIUM = ensureChromium();
  buildPage();
}
process.exit(run('tsx', ['--expose-gc', 'bench/run.ts', ...themes], env));
