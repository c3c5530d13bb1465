import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

/** Ends with one sentence that tells the person what to do. */
export function giveUp(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** Runs a program of this project's with its output on this terminal; gives its exit code. */
export function run(program, args, env = {}) {
  const local = path.join(root, 'node_modules', '.bin', program);
  const result = spawnSync(existsSync(local) ? local : program, args, {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...env },
  });
  return result.status ?? 1;
}

/** Installs the packages when they are missing or no longer those of the lock file and of the patches to them. */
export function ensurePackages() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    giveUp(`Node.js 20.19 or newer is needed; this is ${process.versions.node}.`);
  }
  const hash = createHash('sha256').update(readFileSync(path.join(root, 'package-lock.json')));
  const patches = path.join(root, 'patches');
  for (const name of readdirSync(patches).sort()) hash.update(readFileSync(path.join(patches, name)));
  const wanted = hash.digest('hex');
  const modules = path.join(root, 'node_modules');
  const stamp = path.join(modules, '.cache', 'installed-lock');
  const { dependencies, devDependencies } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'));
  const isWhole = Object.keys({ ...dependencies, ...devDependencies }).every((name) =>
    existsSync(path.join(modules, name)),
  );
  if (isWhole && existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;

  console.log('Installing packages...');
  // Without a network npm would try for minutes.
  const quiet = ['--no-audit', '--no-fund', '--loglevel=error', '--fetch-retry-maxtimeout=10000'];
  if (run('npm', ['ci', ...quiet]) !== 0 && run('npm', ['install', ...quiet]) !== 0) {
    giveUp('The packages could not be installed: npm says why above. They need a network, this once.');
  }
  mkdirSync(path.dirname(stamp), { recursive: true });
  writeFileSync(stamp, wanted);
}

function findProgram(names) {
  for (const folder of (process.env.PATH ?? '').split(path.delimiter)) {
    for (const name of names) {
      const file = path.join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // Not in this folder.
      }
    }
  }
  return null;
}

/** The browser for the journeys: `CHROMIUM`, or one on the PATH, or Debian's, installed when this is root. */
export function ensureChromium() {
  const names = ['chromium', 'chromium-browser', 'google-chrome'];
  const { CHROMIUM } = process.env;
  if (CHROMIUM && !existsSync(CHROMIUM)) giveUp(`CHROMIUM names no program: ${CHROMIUM}`);
  const found = CHROMIUM || findProgram(names);
  if (found) return found;
  if (process.getuid?.() === 0 && findProgram(['apt-get'])) {
    console.log('Installing Chromium...');
    run('apt-get', ['update', '-qq']);
    run(
      'apt-get',
      ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-noto-color-emoji'],
      {
        DEBIAN_FRONTEND: 'noninteractive',
      },
    );
  }
  return (
    findProgram(names) ??
    giveUp('The tests need Chromium: install it (Debian: apt-get install chromium) or name it in CHROMIUM.')
  );
}
