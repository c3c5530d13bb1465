/*
 * Measures in KB how big the television's bundle is beside one that shows nothing, and what two
 * sets of schemas add in bytecode and in heap. The five entries go through the Expo bundler into a
 * temporary folder at the same time; only when they are done are the heaps weighed, one after the
 * other. The weight of Valibot alone is taken off each schema bundle, so that what both carry, the
 * library and an empty context, drops out. Weighing needs Node's --expose-gc.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { createContext, Script } from 'node:vm';

import { heapKB, type Figure } from './Figure';

const root = path.join(import.meta.dirname, '..');

/** What the player adds to a television's bundle, and what the schemas cost of it: those in use, and the index of all. */
export async function figures(): Promise<Figure[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'bundles-'));
  try {
    const build = async (entry: string): Promise<Bundle> => {
      // Outputs are named after the last part of the entry's path, so entries that share the
      // folder need different base names.
      const name = path.join(folder, path.basename(entry));
      // The bytecode gives the size; the plain source is for Node, whose vm can't run that
      // bytecode.
      const [bytecode, source] = await Promise.all([
        bundle(entry, `${name}.hbc`, { isBytecode: true }),
        bundle(entry, `${name}.js`),
      ]);
      return { bytecodeKB: bytecode.length / 1024, script: new Script(source.toString()) };
    };
    const [player, empty, valibot, inUse, index] = await Promise.all([
      bundle('src/appEntry.ts', path.join(folder, 'player.hbc'), { isBytecode: true }),
      bundle('bench/emptyPlayer.tsx', path.join(folder, 'empty.hbc'), { isBytecode: true }),
      build('node_modules/valibot/dist/index.mjs'),
      build('src/contracts/playerSchemas.ts'),
      build('src/contracts/contractSchemasIndex.ts'),
    ]);
    const bare = weigh(valibot);
    return [
      {
        name: "the television's bundle",
        value: player.length / 1024,
        unit: 'KB',
        bare: { what: 'one that shows nothing', value: empty.length / 1024 },
      },
      ...added("the player's schemas", weigh(inUse), bare),
      ...added('the index of all schemas', weigh(index), bare),
    ];
  } finally {
    await rm(folder, { recursive: true });
  }
}

interface Bundle {
  bytecodeKB: number;
  script: Script;
}

interface Weight {
  bytecode: number;
  heap: number;
}

function added(by: string, whole: Weight, valibot: Weight): Figure[] {
  const figure = (what: keyof Weight): Figure => ({
    name: `${what} added by ${by}`,
    value: whole[what] - valibot[what],
    unit: 'KB',
    bare: { what: 'Valibot alone', value: valibot[what] },
  });
  return [figure('bytecode'), figure('heap')];
}

function weigh({ bytecodeKB, script }: Bundle): Weight {
  const run = () => {
    const globals = createContext({ performance, setTimeout });
    script.runInContext(globals);
    return globals;
  };
  // The first run compiles what the television gets compiled.
  run();
  // One run alone would drown in what else the heap gains and loses meanwhile.
  const before = heapKB();
  // The array holds on to all 20 contexts, or the collector could take them before they are
  // weighed: 4000 KB more for 20 of them makes 200 KB each.
  const running = Array.from({ length: 20 }, run);
  const heap = (heapKB() - before) / running.length;
  // Lets the contexts go, so that they don't weigh on the next bundle's measurement.
  running.length = 0;
  return { bytecode: bytecodeKB, heap };
}

interface BundleOptions {
  platform?: 'android' | 'web';
  isBytecode?: boolean;
}

/** What the bundler makes of a file and all that it needs. */
export async function bundle(
  entry: string,
  output: string,
  { platform = 'android', isBytecode = false }: BundleOptions = {},
): Promise<Buffer> {
  const expo = path.join(root, 'node_modules', '.bin', 'expo');
  const target = ['--platform', platform, '--dev', 'false', ...(isBytecode ? ['--bytecode'] : [])];
  const files = ['--entry-file', entry, '--bundle-output', output];
  // No shell is involved, so paths need no quoting; an exit with an error rejects before the
  // output is read.
  await promisify(execFile)(expo, ['export:embed', ...target, ...files], {
    cwd: root,
    env: { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1', EXPO_OFFLINE: '1' },
  });
  return readFile(output);
}
