import { createHash } from 'node:crypto';
import { cpSync, existsSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

import { giveUp, root, run } from './setup.mjs';

export const pageFolder = path.join(root, 'dist', 'web');
const logicFolder = path.join(root, 'dist', 'logic');

/** Has the tools ask nothing, neither of a person nor of the network. */
export const OFFLINE = { CI: '1', EXPO_NO_TELEMETRY: '1', EXPO_OFFLINE: '1' };

/** What the page is made of. Tests don't change it. */
function sourceHash() {
  const hash = createHash('sha256');
  const files = ['package-lock.json', 'package.json', 'app.config.js', 'metro.config.cjs'];
  for (const folder of ['src', 'assets']) {
    for (const file of readdirSync(path.join(root, folder), { recursive: true, withFileTypes: true })) {
      if (file.isFile() && !file.name.includes('.test.')) {
        files.push(path.relative(root, path.join(file.parentPath ?? file.path, file.name)));
      }
    }
  }
  for (const file of files.sort()) {
    hash
      .update(file)
      .update('\0')
      .update(readFileSync(path.join(root, file)));
  }
  return hash.digest('hex');
}

/** Builds the player's page for a browser, unless the one that is there is made of the same source. */
export function buildPage() {
  buildAnew(pageFolder, 'web', () => {
    bringFont(pageFolder);
    // As a television's window, which is black before the player has drawn anything.
    addToHead(pageFolder, '<style>html { background: #000 }</style>');
  });
}

/** The same for a television's logic, which any engine can read. */
export function buildLogic() {
  buildAnew(logicFolder, 'android', () => undefined, ['--no-bytecode']);
}

function buildAnew(folder, platform, complete, options) {
  const stamp = path.join(folder, 'source-hash');
  const hash = sourceHash();
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === hash) return;
  console.log(`Building for ${platform}...`);
  if (exportBundle(platform, folder, options) !== 0) giveUp('That failed: the reason stands above.');
  complete();
  writeFileSync(stamp, hash);
}

/** Televisions draw with Roboto. Where it is missing, texts are wider and wrap at other words. */
export function bringFont(folder) {
  const font = path.join(root, 'node_modules', '@fontsource', 'roboto');
  for (const part of ['latin.css', 'files']) {
    cpSync(path.join(font, part), path.join(folder, 'roboto', part), {
      recursive: true,
      filter: (file) => !path.extname(file) || /latin\.css$|-latin-\d+-normal\.woff2$/.test(file),
    });
  }
  addToHead(folder, '<link rel="stylesheet" href="/roboto/latin.css" />');
}

function addToHead(folder, html) {
  const index = path.join(folder, 'index.html');
  writeFileSync(index, readFileSync(index, 'utf8').replace('</head>', `${html}</head>`));
}

/** Has the bundler write a platform's bundle into a folder; gives its exit code. */
export function exportBundle(platform, folder, options = []) {
  return run('expo', ['export', '--platform', platform, '--output-dir', folder, ...options], OFFLINE);
}
