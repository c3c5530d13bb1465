// The television's package can't be built without Google's tools. What can be seen without them is the project they build.
import { cpSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { OFFLINE } from './page.mjs';
import { root, run } from './setup.mjs';

/** Nobody would see before the package is in a shop that one of these is missing. */
const NEEDS = {
  'start with the television':
    /"android.intent.action.MAIN"\/>\s*<category android:name="android.intent.category.HOME"/,
  'keep its picture when a remote wakes': /android:configChanges="[^"]*\bnavigation\b/,
  'come back from behind another application': /"android.permission.SYSTEM_ALERT_WINDOW"/,
  'list networks': /"android.permission.ACCESS_FINE_LOCATION"/,
  'list networks with Android 12': /"android.permission.ACCESS_COARSE_LOCATION"/,
};

/** Shows a native module with wrong settings, too. In a copy, since it writes beside what it reads. */
export function checkPackage() {
  const copy = mkdtempSync(path.join(tmpdir(), 'quenvaris-package-'));
  try {
    for (const name of ['package.json', 'app.config.js', 'assets']) {
      cpSync(path.join(root, name), path.join(copy, name), { recursive: true });
    }
    symlinkSync(path.join(root, 'node_modules'), path.join(copy, 'node_modules'), 'junction');
    const settings = { ...OFFLINE, HOME_SCREEN: 'yes' };
    const code = run('expo', ['prebuild', copy, '--platform', 'android', '--no-install'], settings);
    if (code !== 0) return code;
    const manifest = readFileSync(path.join(copy, 'android/app/src/main/AndroidManifest.xml'), 'utf8');
    const missing = Object.keys(NEEDS).filter((need) => !NEEDS[need].test(manifest));
    for (const need of missing) console.log(`The package would not ${need}.`);
    return missing.length;
  } finally {
    rmSync(copy, { recursive: true, force: true });
  }
}
