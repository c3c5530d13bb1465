import { describe, expect, it } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { PersistenceService } from '../persistenceService';
import type { AuthRecord } from './records';
import { placesOf } from './storagePlaces';

const loginOf = (token: string): AuthRecord => ({
  token: `${token}-access-token`,
  refreshToken: `${token}-refresh-token`,
  userId: 'user-1',
  authenticatedAt: new Date().toISOString(),
  expiresAt: '2999-01-01T00:00:00.000Z',
});
const OLD = loginOf('old');
const NEW = loginOf('new');

const start = (device: MemoryDevice) => new PersistenceService(placesOf(device));
/** Long enough for what a memory device does in the background. */
const settled = () => new Promise((resolve) => setImmediate(resolve));

async function pairedScreen(): Promise<MemoryDevice> {
  const device = createMemoryDevice();
  await start(device).saveAuthData(OLD);
  await settled();
  return device.restart();
}

function damageTwoCopies(device: MemoryDevice): void {
  device.storage.entries.set('@quenvaris:tv_data', '{"data":{"token":"half');
  device.secureStorage.entries.delete('@quenvaris:tv_data');
}

interface Operation {
  name: string;
  prepare?: (device: MemoryDevice) => unknown;
  /** The login before it; the old one if not given. */
  before?: AuthRecord | null;
  run: (service: PersistenceService) => Promise<unknown>;
  after: AuthRecord | null;
}

const breakSecureStore = ({ secureStorage }: MemoryDevice) => {
  secureStorage.fail('set');
  secureStorage.fail('delete');
  secureStorage.fail('get');
};

const OPERATIONS: Operation[] = [
  { name: 'a save', run: (service) => service.saveAuthData(NEW), after: NEW },
  {
    name: 'a save without the secure store',
    prepare: breakSecureStore,
    run: (service) => service.saveAuthData(NEW),
    after: NEW,
  },
  { name: 'a heal', prepare: damageTwoCopies, run: (service) => service.getAuthData(), after: OLD },
  { name: 'an unpairing', run: (service) => service.clearAuthData(), after: null },
  {
    name: 'an unpairing without the secure store',
    prepare: breakSecureStore,
    run: (service) => service.clearAuthData(),
    after: null,
  },
  {
    name: 'an unpairing that can delete no file',
    prepare: ({ files }) => files.fail('delete'),
    run: (service) => service.clearAuthData(),
    after: null,
  },
  {
    name: 'an unpairing during a heal',
    prepare: damageTwoCopies,
    run: async (service) => {
      await service.getAuthData();
      await service.clearAuthData();
    },
    after: null,
  },
  {
    name: 'a pairing after an unpairing that could delete no file',
    prepare: async (device) => {
      device.files.fail('delete');
      await start(device).clearAuthData();
    },
    before: null,
    run: (service) => service.saveAuthData(NEW),
    after: NEW,
  },
  { name: 'a factory reset', run: (service) => service.clearAllData(), after: null },
  {
    name: 'a factory reset without the secure store',
    prepare: breakSecureStore,
    run: (service) => service.clearAllData(),
    after: null,
  },
  { name: 'the removal of the complete state', run: (service) => service.clearCompleteState(), after: null },
];

describe.each([{ halve: false }, { halve: true }])('when the power goes ($halve)', ({ halve }) => {
  it.each(OPERATIONS)('at any write of $name, the login is the old one or the new one', async (operation) => {
    const { prepare, before = OLD, run, after } = operation;
    for (let writes = 0, isComplete = false; !isComplete; writes += 1) {
      const device = await pairedScreen();
      await prepare?.(device);
      let isDone = false;
      const work = async () => {
        await run(start(device));
        await settled();
        isDone = true;
      };
      const restarted = await device.losePower(writes, work, { halve });
      // What the dead device still does doesn't count.
      isComplete = isDone;

      const seen = await start(restarted).getAuthData();
      expect(isComplete ? [after] : [before, after], `after ${writes} writes`).toContainEqual(seen);

      await settled();
      expect(await start(restarted.restart()).getAuthData(), `${writes} writes, next start`).toEqual(seen);
      expect(writes).toBeLessThan(100);
    }
  });
});

it('writes a renewed login before anything else: the old one may be worth nothing any more', async () => {
  const device = await pairedScreen();
  // Two writes mark that somebody waits for the key store.
  const restarted = await device.losePower(3, () => start(device).saveAuthData(NEW));
  expect(await start(restarted).getAuthData()).toEqual(NEW);
});
