/*
 * Pins down the checksum and envelope format with literal values, because records already in
 * storage must still validate after a change to the wrapper. Two memory devices, one with digests
 * and one without, run through both ways of making a checksum, and a fixed clock makes timestamps
 * and ages predictable. The later cases wrap a record, alter the resulting text and check what
 * unwrapping says about it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import {
  generateChecksum,
  generateSimpleChecksum,
  unwrapWithIntegrity,
  validateChecksum,
  wrapWithIntegrity,
} from './integrityWrapper';

const NOW = Date.parse('2026-12-17T17:13:18.123Z');
/**
 * The member c has no namesake at the top level, so it drops out of the checksum text, whereas the
 * nested b stays. Having b before a shows that names are sorted.
 */
const RECORD = { b: 1, a: { b: 2, c: 3 } };

const { digests } = createMemoryDevice();
/**
 * A device of its own, because switching off digests on a shared one would affect the other cases
 * too.
 */
const { digests: noDigests } = createMemoryDevice();
noDigests.available = false;

// Only Date is faked, so promises and timers run normally.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW }));
afterEach(() => void vi.useRealTimers());

describe('the checksum', () => {
  it('is the one that screens in the field have stored', async () => {
    // The text is '{}': 5381 * 33 + 123 = 177696, then 177696 * 33 + 125 = 5864093, which is
    // 597a9d in hex, padded to eight digits.
    expect(generateSimpleChecksum({})).toBe('00597a9d');
    expect(await generateChecksum(RECORD, noDigests)).toBe('simple_1b5d93a3');
    expect(await generateChecksum(RECORD, digests)).toBe(await digests.hex('MD5', '{"a":{"b":2},"b":1}'));
  });

  it('covers the login of a complete state, in any order of its members, but not the playlist', async () => {
    const state = { token: 'a', userId: 'b', mediaState: { medias: [], currentMediaIndex: 0 } };
    const checksum = await generateChecksum(state);
    // Neither medias nor currentMediaIndex is a top-level name, so mediaState shrinks to {} in
    // both checksum texts.
    expect(await generateChecksum({ userId: 'b', mediaState: { medias: [1] }, token: 'a' })).toBe(checksum);
    expect(await generateChecksum({ ...state, token: 'c' })).not.toBe(checksum);
  });

  // A simple checksum is recomputed on either device. An MD5 one is compared only where digests
  // exist; elsewhere its form of 32 hex digits is enough, which the final g breaks.
  it.each([
    { expected: 'simple_1b5d93a3', by: digests, isValid: true },
    { expected: 'simple_1b5d93a3', by: noDigests, isValid: true },
    { expected: 'simple_1b5d93a4', by: digests, isValid: false },
    { expected: 'simple_fallback_19b2d2a1b4b', by: noDigests, isValid: false },
    { expected: 'error_19b2d2a1b4b', by: digests, isValid: false },
    { expected: '0123456789abcdef0123456789abcdef', by: digests, isValid: false },
    { expected: '0123456789abcdef0123456789abcdef', by: noDigests, isValid: true },
    { expected: '0123456789abcdef0123456789abcdeg', by: noDigests, isValid: false },
    { expected: undefined, by: digests, isValid: false },
  ])('$expected is valid: $isValid', async ({ expected, by, isValid }) => {
    expect(await validateChecksum(RECORD, expected, by)).toBe(isValid);
  });
});

it.each([
  { name: 'untouched', change: (text: string) => text, errors: [], warnings: [] },
  {
    name: 'changed',
    // Matches only the outer b, as the nested one is 2; the stored checksum stays as it was.
    change: (text: string) => text.replace('"b":1', '"b":7'),
    errors: ['Dados corrompidos: checksum não confere'],
    warnings: [],
  },
  {
    name: 'without its integrity',
    change: (text: string) => text.replace('"integrity"', '"other"'),
    errors: ['Dados corrompidos: faltam dados ou integridade'],
    warnings: [],
  },
  {
    name: 'replaced by a number',
    change: () => '7',
    errors: ['Dados corrompidos: estrutura inválida'],
    warnings: [],
  },
  {
    name: 'of another version and 169 hours old',
    // The checksum covers only the data, so edits to version and timestamp leave the envelope
    // valid. Seven days and one hour make 169 hours, just over the limit of 168.
    change: (text: string) => text.replace('1.2.0', '1.1.0').replace('2026-12-17T17', '2026-12-10T16'),
    errors: [],
    warnings: ['Versão de dados diferente: 1.1.0 vs 1.2.0', 'Dados antigos: 169 horas'],
  },
])('an envelope $name is judged', async ({ change, errors, warnings }) => {
  const text = await wrapWithIntegrity(RECORD, digests);
  const { data, validation } = await unwrapWithIntegrity(JSON.parse(change(text)), digests);
  expect(validation).toEqual({ isValid: errors.length === 0, errors, warnings });
  expect(data).toEqual(errors.length === 0 ? RECORD : null);
});

it('the envelope has its members in their fixed order', async () => {
  // The dataSize of 25 counts the whole data text, including the c that the checksum leaves out.
  expect(await wrapWithIntegrity(RECORD, noDigests)).toBe(
    '{"data":{"b":1,"a":{"b":2,"c":3}},"integrity":{"checksum":"simple_1b5d93a3",' +
      '"timestamp":"2026-12-17T17:13:18.123Z","dataSize":25,"version":"1.2.0"}}',
  );
});
