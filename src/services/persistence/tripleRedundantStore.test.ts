/*
 * Checks the store on a memory device whose three places the tests fill, break and look into
 * directly. `put` seeds them, `createStore` builds a store on whatever `device` holds at that
 * moment, and `layers` looks at the outcome once the background heal is through. Faults therefore
 * go on the device, and a test that replaces `device` must also create its store anew.
 */
import { beforeEach, expect, it, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { getLogger } from '../logging/getLogger';
import { placesOf } from './storagePlaces';
import { createTripleRedundantStore, type TripleRedundantStoreOptions } from './tripleRedundantStore';

const FILE = 'file:///data/documents/colour.txt';

let device: MemoryDevice;
beforeEach(() => (device = createMemoryDevice()));

const createStore = (options: Partial<TripleRedundantStoreOptions> = {}) =>
  createTripleRedundantStore(
    {
      name: 'colourStore',
      storageKey: 'colour',
      fileName: 'colour.txt',
      validate: (text) => text !== 'none',
      ...options,
    },
    placesOf(device),
  );

/**
 * `get` doesn't wait for its heal, so the tests do: on the memory device it is through by the time
 * `setImmediate` fires.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

function put([plain, secure, file]: readonly (string | null)[]): void {
  if (plain != null) device.storage.entries.set('colour', plain);
  if (secure != null) device.secureStorage.entries.set('colour', secure);
  if (file != null) device.files.put(FILE, file);
}

async function layers(): Promise<(string | null)[]> {
  await settled();
  return [
    device.storage.entries.get('colour') ?? null,
    device.secureStorage.entries.get('colour') ?? null,
    await device.files.readText(FILE).catch(() => null),
  ];
}

// Blank text is trimmed to null and 'none' fails `validate`, so in the second row 'red' is the
// lone candidate: there is no conflict, and both other layers are healed.
it.each([
  { held: ['red', null, 'red'], resolved: 'red' },
  { held: ['  ', 'red', 'none'], resolved: 'red' },
  { held: ['red', 'blue', 'green'], resolved: 'red' },
  {
    held: ['red', 'blue', 'green'],
    resolveConflict: (texts: readonly string[]) => texts[1] ?? '',
    resolved: 'blue',
  },
  {
    held: ['red', 'blue', null],
    resolveConflict: () => {
      throw new Error('undecided');
    },
    resolved: 'red',
  },
])(
  'takes $resolved out of $held and heals the layers with it',
  async ({ held, resolved, resolveConflict }) => {
    put(held);
    const store = createStore(resolveConflict && { resolveConflict });
    expect((await store.get()).text).toBe(resolved);
    expect(await layers()).toEqual([resolved, resolved, resolved]);
  },
);

it('leaves a layer alone that cannot be read: it may hold what is newer', async () => {
  put(['new', null, 'old']);
  // With this layer unreadable `healMissing` returns at once, so 'old' is not written over 'new'.
  device.storage.fail('get', { only: 'colour' });
  expect(await createStore().get()).toEqual({ text: 'old', isUnreadable: true });
  device.storage.heal();
  expect((await layers())[0]).toBe('new');
});

it('saves when one layer takes the text, and fails when none does or the text is not valid', async () => {
  const store = createStore();
  device.secureStorage.isPresent = false;
  device.storage.fail('set');
  expect(await store.save('red')).toEqual({ saved: true, layers: 1 });

  device.files.fail('move');
  // 'green' waits for 'blue' and shares its failure without a write of its own; 'none' is refused
  // before it joins the queue.
  const failures = await Promise.allSettled([store.save('blue'), store.save('green'), store.save('none')]);
  expect(failures.map((failure) => failure.status === 'rejected' && String(failure.reason))).toEqual([
    'Error: colourStore: failed to persist to any storage layer',
    'Error: colourStore: failed to persist to any storage layer',
    'Error: colourStore: invalid value rejected by validate()',
  ]);
  expect(await layers()).toEqual([null, null, 'red']);
});

it('tells once of a layer that goes on failing', async () => {
  // Two equal texts raise no conflict, whose own error line would be counted too; what fails is
  // the heal of the file, after each reading.
  put(['red', 'red', null]);
  device.files.fillDisk();
  const tell = vi.spyOn(getLogger('colourStore'), 'error');
  const store = createStore();
  for (let reading = 0; reading < 3; reading += 1) {
    await store.get();
    await settled();
  }
  expect(tell).toHaveBeenCalledOnce();
});

it('keeps the old file when the power goes while the new one is written', async () => {
  put([null, null, 'red']);
  device.storage.fail('set');
  device.secureStorage.fail('set');
  // The store that reads after the power cut must be built on the device that comes back, hence
  // the assignment.
  device = await device.losePower(0, () => createStore().save('blue'), { halve: true });
  expect(await createStore().get()).toEqual({ text: 'red', isUnreadable: false });
});

it.each([
  { name: 'a save', change: (store: ReturnType<typeof createStore>) => store.save('green'), left: 'green' },
  { name: 'a removal', change: (store: ReturnType<typeof createStore>) => store.clear(), left: null },
])('a heal that comes late does not undo $name', async ({ change, left }) => {
  put(['red', 'blue', null]);
  let decide: (text: string) => void = () => undefined;
  const store = createStore({ resolveConflict: () => new Promise((resolve) => (decide = resolve)) });
  const reading = store.get();
  // The reading has to reach `resolveConflict` first, or `decide` would still be the empty
  // function. The change then raises the count from 0 to 1, and the heal, which remembers 0, gives
  // up.
  await settled();
  await change(store);
  decide('blue');
  expect((await reading).text).toBe('blue');
  expect(await layers()).toEqual([left, left, left]);
});

it('goes on with what it has when a layer hangs, which may hold something else', async () => {
  vi.useFakeTimers();
  put(['red', 'blue', null]);
  device.secureStorage.hang('get');
  const reading = createStore().get();
  await vi.advanceTimersByTimeAsync(500);
  // The 500 ms run from the arrival of 'red'. The hanging layer counts as unreadable, so the heal
  // passes it by and 'blue' stays.
  expect(await reading).toEqual({ text: 'red', isUnreadable: true });
  vi.useRealTimers();
  expect(device.secureStorage.entries.get('colour')).toBe('blue');
});
