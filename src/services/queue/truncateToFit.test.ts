import { expect, it } from 'vitest';

import { TRUNCATION_MARK, truncateToFit } from './truncateToFit';

const lengthOf = (value: unknown) => JSON.stringify(value).length;

it('gives back the very value that fits, or that has no length', () => {
  const exact = { text: 'x'.repeat(89) };
  expect(lengthOf(exact)).toBe(100);
  expect(truncateToFit(exact, 100)).toBe(exact);
  expect(truncateToFit(exact, 99)).not.toBe(exact);

  const endless: { self?: unknown } = {};
  endless.self = endless;
  expect(truncateToFit(endless, 1)).toBe(endless);
});

it('cuts texts and lists at any depth, keeps the rest and leaves the original alone', () => {
  const value = {
    type: 'error',
    count: 3,
    none: null,
    stack: 'x'.repeat(5000),
    frames: Array.from({ length: 500 }, (_, line) => ({ line })),
  };
  const before = structuredClone(value);
  const cut = truncateToFit(value, 2000);
  expect(value).toEqual(before);
  expect(lengthOf(cut)).toBeLessThanOrEqual(2000);
  expect(lengthOf(cut)).toBeGreaterThan(1400);
  expect(cut).toMatchObject({ type: 'error', count: 3, none: null });
  const { stack, frames } = cut as typeof value;
  expect(stack).toMatch(/^x{16,}…\[truncado\]$/);
  expect(frames.at(-1)).toBe(`${TRUNCATION_MARK} +${500 - (frames.length - 1)}`);
});

it('cuts off what lies too deep to be reached', () => {
  const nested = (depth: number) => {
    let value: unknown = 'deep';
    for (let level = 0; level < depth; level += 1) value = level % 2 ? [value] : { value };
    return { type: 'error', value };
  };
  const cut = truncateToFit(nested(2000), 1000);
  expect(cut).toMatchObject({ type: 'error', value: [{ value: [{}] }] });
  expect(JSON.stringify(cut)).toContain(TRUNCATION_MARK);
});

it('never cuts a character in half', () => {
  const cut = truncateToFit(['a' + '😀'.repeat(200), '😀'.repeat(200)], 300);
  expect(JSON.stringify(cut)).not.toMatch(/\\ud[89a-f]/i);
});

it('says what was there when no cut makes it fit', () => {
  const fields = Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`field${index}`, index]));
  const originalBytes = lengthOf({ type: 'many', ...fields });
  expect(truncateToFit({ type: 'many', ...fields }, 200)).toEqual({
    type: 'many',
    truncated: true,
    originalBytes,
  });
});
