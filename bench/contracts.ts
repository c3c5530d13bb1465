/*
 * Weighs three bundles in turn, Valibot alone, the player's schemas and the index of all, by size
 * of the bytecode, time of one run and heap held by one run. The first is the base that is
 * subtracted from the other two, which yields three figures for each of them. A temporary folder
 * takes the bundler's output and goes away at the end, also after a failure. The heap part throws
 * unless Node runs with --expose-gc.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { createContext, Script } from 'node:vm';

import { medianMs, type Figure } from './Figure';

const root = path.join(import.meta.dirname, '..');

/** What the schemas add to the television's bundle and to its start: those of the player, and the index of all. */
export async function figures(): Promise<Figure[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'contracts-'));
  try {
    // One after the other: each call writes to the same two file names, and a bundler at work
    // would also disturb the timing.
    const valibot = await weigh('node_modules/valibot/dist/index.mjs', folder);
    const player = await weigh('src/contracts/playerSchemas.ts', folder);
    const index = await weigh('src/contracts/contractSchemasIndex.ts', folder);
    return [
      ...added("the player's schemas", player, valibot),
      ...added('the index of all schemas', index, valibot),
    ];
  } finally {
    await rm(folder, { recursive: true });
  }
}

interface Weight {
  bytecode: number;
  start: number;
  heap: number;
}

/**
 * A bundle of 90 KB beside 60 KB for Valibot alone gives a value of 30 and a bare value of 60. The
 * cost of making a context is in both and so drops out of the difference.
 */
function added(by: string, whole: Weight, valibot: Weight): Figure[] {
  const figure = (what: string, key: keyof Weight, unit: Figure['unit']): Figure => ({
    name: `${what} added by ${by}`,
    value: whole[key] - valibot[key],
    unit,
    bare: { what: 'a bundle of Valibot alone', value: valibot[key] },
  });
  return [figure('bytecode', 'bytecode', 'KB'), figure('start', 'start', 'ms'), figure('heap', 'heap', 'KB')];
}

async function weigh(entry: string, folder: string): Promise<Weight> {
  const bytecode = await bundle(entry, path.join(folder, 'bytecode'), '--bytecode');
  const script = new Script((await bundle(entry, path.join(folder, 'source'))).toString());
  const run = () => {
    const globals = createContext({ performance, setTimeout });
    script.runInContext(globals);
    return globals;
  };
  // The first run compiles what the television gets compiled; the median leaves it out.
  const start = await medianMs(run);
  // One run alone would drown in what else the heap gains and loses meanwhile.
  const before = heapKB();
  // Kept in an array so that the collector can't take the contexts before the second weighing.
  const running = Array.from({ length: 20 }, run);
  const heap = (heapKB() - before) / running.length;
  running.length = 0;
  return { bytecode: bytecode.length / 1024, start, heap };
}

async function bundle(entry: string, output: string, ...options: string[]): Promise<Buffer> {
  const expo = path.join(root, 'node_modules', '.bin', 'expo');
  const wanted = [
    '--platform',
    'android',
    '--dev',
    'false',
    '--entry-file',
    entry,
    '--bundle-output',
    output,
  ];
  await promisify(execFile)(expo, ['export:embed', ...wanted, ...options], {
    cwd: root,
    env: { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1', EXPO_OFFLINE: '1' },
  });
  return readFile(output);
}

function heapKB(): number {
  if (!globalThis.gc) throw new Error('The heap can only be weighed with --expose-gc.');
  globalThis.gc();
  globalThis.gc();
  return process.memoryUsage().heapUsed / 1024;
}
