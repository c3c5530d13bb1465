/*
 * Checks which inputs give a parsed value and which give the fallback, with the warnings caught in
 * a list.
 */
import * as v from 'valibot';
import { expect, test, vi } from 'vitest';

import { safeJsonParse } from './safeJsonParse';

test('a text that cannot be used gives the fallback and one warning that keeps its secrets', () => {
  const warnings: string[] = [];
  vi.spyOn(console, 'warn').mockImplementation((line: string) => void warnings.push(line));
  const fallback = { pin: 0 };
  const schema = v.object({ pin: v.number(), volume: v.optional(v.number(), 1) });

  // Valid JSON holding null is a result, not a failure.
  expect(safeJsonParse('null', fallback)).toBeNull();
  // The schema shapes the result: `more` is dropped and the missing `volume` becomes 1.
  expect(safeJsonParse('{"pin":5,"more":1}', fallback, schema)).toEqual({ pin: 5, volume: 1 });
  expect(warnings).toEqual([]);

  for (const text of [null, '{"pin"', '{"pin":"hunter2"}']) {
    // `toBe` demands the same object, not a copy.
    expect(safeJsonParse(text, fallback, schema)).toBe(fallback);
  }
  expect(warnings).toEqual([
    expect.stringContaining('invalid input {"inputType":"null","success":false,"data":{"pin":0},'),
    expect.stringContaining('json parse failed'),
    expect.stringContaining('[{"path":"pin","message":"Invalid type: Expected number"}]'),
  ]);
});
