import { describe, expect, it, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { placesOf } from '../persistence/storagePlaces';
import { isAcceptable, isCanonicalGenerated, newTvId } from './tvId';
import { TvIdPersistence } from './tvIdPersistence';

const KEY = '@quenvaris:tv_persistent_id';
const FILE = 'file:///data/documents/quenvaris-tv-id.txt';
const A = 'tv_aaaaaaaa';
const B = 'tv_bbbbbbbb';

const stored = (tv: MemoryDevice) => [
  tv.storage.entries.get(KEY),
  tv.secureStorage.entries.get(KEY),
  tv.files.disk.find(FILE) ? Buffer.from(tv.files.disk.read(FILE)).toString() : undefined,
];

const on = (tv: MemoryDevice) => new TvIdPersistence(placesOf(tv));
const holding = async (tvId: string) => {
  const tv = createMemoryDevice();
  await on(tv).saveTvId(tvId);
  return tv;
};

describe('the form of a TV id', () => {
  it.each([
    [`tv_${'x'.repeat(7)}`, false],
    [` tv_${'x'.repeat(8)} `, true],
    [`tv_${'x'.repeat(64)}`, true],
    [`tv_${'x'.repeat(65)}`, false],
    ['fallback_12345678', false],
    ['', false],
    [null, false],
  ])('%j is acceptable: %s', (value, expected) => {
    expect(isAcceptable(value)).toBe(expected);
  });

  it('of a new one is that of a version-4 UUID, with or without a secure random source', () => {
    const { random } = createMemoryDevice();
    const ids = Array.from({ length: 50 }, () => newTvId(random));
    random.available = false;
    ids.push(newTvId(random));
    expect(ids.every(isCanonicalGenerated)).toBe(true);
    expect(new Set(ids).size).toBe(ids.length);
  });
});

describe('reading the stored TV id', () => {
  it('takes the first layer that holds one, and heals the others', async () => {
    const tv = createMemoryDevice();
    tv.storage.entries.set(KEY, 'fallback_12345678');
    tv.secureStorage.entries.set(KEY, A);
    tv.files.put(FILE, B);
    expect(await on(tv).getTvId()).toBe(A);
    await vi.waitFor(() => expect(stored(tv)).toEqual([A, A, A]));
  });

  it('finds nothing in a legacy value alone, which the next save replaces', async () => {
    const tv = createMemoryDevice();
    tv.storage.entries.set(KEY, 'fallback_12345678');
    const persistence = on(tv);
    expect(await persistence.getTvId()).toBeNull();
    expect(await persistence.saveTvId(A)).toEqual({ saved: true, canonical: A });
    expect(stored(tv)).toEqual([A, A, A]);
  });
});

describe('saving a TV id', () => {
  it('never replaces a stored one, except by force', async () => {
    const tv = await holding(A);
    const persistence = on(tv);
    expect(await persistence.saveTvId(B)).toEqual({ saved: false, canonical: A });
    expect(await persistence.saveTvId(A)).toEqual({ saved: true, canonical: A });
    expect(stored(tv)).toEqual([A, A, A]);
    expect(await persistence.saveTvId(B, { force: true })).toEqual({ saved: true, canonical: B });
    expect(stored(tv)).toEqual([B, B, B]);
  });

  it('tells when a forced id is not the one that the next start would find, and holds on to it', async () => {
    const tv = await holding(A);
    tv.storage.fail('set');
    const persistence = on(tv);
    expect(await persistence.saveTvId(B, { force: true })).toEqual({ saved: false, canonical: B });
    expect(await persistence.getTvId()).toBe(B);
    expect(await on(tv).getTvId()).toBe(A);

    tv.storage.heal();
    expect(await persistence.getTvId()).toBe(B);
    await vi.waitFor(() => expect(stored(tv)).toEqual([B, B, B]));
  });

  it('lets the first of two that come together win', async () => {
    const tv = createMemoryDevice();
    const persistence = on(tv);
    const results = await Promise.all([persistence.saveTvId(A), persistence.saveTvId(B)]);
    expect(results).toEqual([
      { saved: true, canonical: A },
      { saved: false, canonical: A },
    ]);
    expect(stored(tv)).toEqual([A, A, A]);
  });

  it('is content with one layer, and fails without any', async () => {
    const tv = createMemoryDevice();
    tv.storage.fail('set');
    tv.secureStorage.fail('set');
    const persistence = on(tv);
    expect(await persistence.saveTvId(A)).toEqual({ saved: true, canonical: A });

    tv.files.fail('writeText');
    await expect(persistence.saveTvId(B, { force: true })).rejects.toThrow(
      'Failed to persist tvId to any storage layer',
    );
    await expect(persistence.saveTvId('tv_1')).rejects.toThrow('Invalid tvId format: tv_1');
  });
});

describe('what is still writing', () => {
  /** All layers but one are empty, so that the next read starts a heal. */
  const damaged = async () => {
    const tv = await holding(A);
    tv.storage.entries.clear();
    tv.secureStorage.entries.clear();
    return tv;
  };

  it('brings no cleared id back', async () => {
    const tv = await damaged();
    const persistence = on(tv);
    await persistence.getTvId();
    const saving = persistence.saveTvId(A);
    expect(await persistence.clearTvId()).toBe(true);
    await saving;
    expect(stored(tv)).toEqual([undefined, undefined, undefined]);
    expect(await on(tv.restart()).getTvId()).toBeNull();
  });

  it('does not replace an id that was forced meanwhile', async () => {
    const tv = await damaged();
    const persistence = on(tv);
    await persistence.getTvId();
    await persistence.saveTvId(B, { force: true });
    await persistence.saveTvId(A);
    expect(stored(tv)).toEqual([B, B, B]);
  });
});

it('is the old id or the new one after a power cut at any moment of a change', async () => {
  for (const halve of [false, true]) {
    for (let writes = 0; writes < 8; writes += 1) {
      const tv = await holding(A);
      const restarted = await tv.losePower(writes, () => on(tv).saveTvId(B, { force: true }), { halve });
      const survivor = await on(restarted).getTvId();
      expect([A, B]).toContain(survivor);
      // Once it was read, it stays.
      expect(await on(restarted.restart()).getTvId()).toBe(survivor);
    }
  }
});
