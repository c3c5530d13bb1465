/*
 * Compares how long the login takes to read at start after one save and after 2000, which shows
 * whether old saves slow it down. Each device is filled, restarted and then read by a new
 * PersistenceService, so nothing that the writing service remembers can help. The base is one
 * stored text, read and parsed directly.
 */
import { createMemoryDevice, type MemoryDevice } from '../src/platform/memory';
import { placesOf } from '../src/services/persistence/storagePlaces';
import { PersistenceService } from '../src/services/persistenceService';
import { medianMs, type Figure } from './Figure';

const RENEWALS = 2000;
const TOKEN_LENGTH = 600;

async function renew(device: MemoryDevice, times: number): Promise<MemoryDevice> {
  const service = new PersistenceService(placesOf(device));
  for (let i = 0; i < times; i += 1) {
    // The number at the front makes each token differ from the one before; the padding brings it
    // to 600 characters.
    await service.saveAuthData({
      token: String(i).padEnd(TOKEN_LENGTH, 'a'),
      refreshToken: String(i).padEnd(TOKEN_LENGTH, 'r'),
      userId: 'user-1',
      authenticatedAt: new Date().toISOString(),
      expiresAt: new Date(Date.now() + 3_600_000).toISOString(),
    });
  }
  return device.restart();
}

/**
 * A single read is short, so the median comes from 501 of them.
 */
const timeOf = (read: () => Promise<unknown>) => medianMs(read, 501);

const startAndRead = (device: MemoryDevice) => async () => {
  const record = await new PersistenceService(placesOf(device)).getAuthData();
  if (!record) throw new Error('The login is gone.');
};

export async function figures(): Promise<Figure[]> {
  const young = await renew(createMemoryDevice(), 1);
  const old = await renew(createMemoryDevice(), RENEWALS);
  const one = async () => void JSON.parse((await young.storage.get('@quenvaris:tv_data')) ?? '');
  // Warms up the code before the first measurement; its result is dropped.
  await timeOf(startAndRead(young));

  const bare = await timeOf(one);
  const value = await timeOf(startAndRead(young));
  return [
    {
      name: 'Reading the login at start',
      value,
      unit: 'ms',
      bare: { what: 'reading and parsing one copy of it', value: bare },
    },
    {
      name: `The same after ${RENEWALS} renewals`,
      value: await timeOf(startAndRead(old)),
      unit: 'ms',
      bare: { what: 'the time before', value },
    },
  ];
}
