import * as v from 'valibot';
import { expect, it } from 'vitest';

import * as apiContracts from './apiContracts';
import * as index from './contractSchemasIndex';

const schemas = Object.entries(index);

it("holds the package's own schemas and nothing else", () => {
  expect(schemas).toHaveLength(809);
  expect(schemas.filter(([name]) => !name.endsWith('Schema'))).toEqual([]);
  expect(index).toEqual(apiContracts);
});

// The fields of a schema are built at its first use, so that a faulty one would stay unnoticed until then.
it('holds schemas that can all be built', () => {
  for (const [name, schema] of schemas) {
    expect(() => v.safeParse(schema, {}), name).not.toThrow();
    expect(v.is(schema, null), name).toBe(false);
  }
});
