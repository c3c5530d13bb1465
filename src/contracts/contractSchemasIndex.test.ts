import { readdirSync } from 'node:fs';
import path from 'node:path';

import * as v from 'valibot';
import { expect, it } from 'vitest';

import * as index from './contractSchemasIndex';

const schemas = Object.entries(index);

it('holds the schemas of every module and nothing else', async () => {
  const folder = import.meta.dirname;
  const modules = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(
    (file) => file === 'answers.ts' || file.includes(path.sep),
  );
  const names: string[] = [];
  for (const module of modules.filter((file) => file.endsWith('.ts')))
    names.push(...Object.keys((await import(path.join(folder, module))) as object));
  expect(schemas.map(([name]) => name).sort()).toEqual(
    names.filter((name) => name.endsWith('Schema')).sort(),
  );
});

// The fields of a schema are built at its first use, so that a faulty one would stay unnoticed until then.
it('holds schemas that can all be built', () => {
  for (const [name, schema] of schemas) {
    expect(() => v.safeParse(schema, {}), name).not.toThrow();
    expect(v.is(schema, null), name).toBe(false);
  }
});
