import path from 'node:path';

import type { TaskMeta } from 'vitest';
import { startVitest } from 'vitest/node';

/** Runs the one test of a file, for what needs the fake clock and the drawn player of the tests; gives what it noted. */
export async function runInVitest(file: string): Promise<TaskMeta> {
  const vitest = await startVitest('test', [], {
    root: path.join(import.meta.dirname, '..'),
    include: [file],
    watch: false,
    reporters: [{}],
  });
  const [run] = vitest.state.getTestModules().flatMap((module) => [...module.children.allTests()]);
  const result = run?.result();
  const meta = run?.meta();
  await vitest.close();
  if (!meta || result?.state !== 'passed') {
    throw new Error(`${file} didn't pass: ${result?.errors?.[0]?.message ?? ''}`);
  }
  return meta;
}
