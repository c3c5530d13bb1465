import { describe, expect, it, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import type { AuthRecord } from '../persistence/records';
import type { AuthReading } from '../persistenceService';
import { placesOf } from '../persistence/storagePlaces';
import { TvIdCascade } from './generateTVId';
import { TvIdentityManager } from './tvIdentityManager';
import { TvIdPersistence } from './tvIdPersistence';
import type { RecoveredPairing } from './tvRecoveryService';

const A = 'tv_aaaaaaaa';
const B = 'tv_bbbbbbbb';
const CANONICAL = /^tv_[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

const PAIRING: RecoveredPairing = {
  tvId: B,
  userId: 'user',
  token: 'access',
  refreshToken: 'refresh',
  expiresAt: '2026-01-01T00:00:00Z',
  refreshExpiresAt: '2026-02-01T00:00:00Z',
  recoveryCount: 1,
};

interface Screen {
  tv?: MemoryDevice;
  login?: Partial<AuthRecord> | null;
  recover?: () => Promise<RecoveredPairing | null>;
}

/** The manager as it is after a start of the player. */
function start({ tv = createMemoryDevice(), login = null, recover = async () => null }: Screen = {}) {
  const persistence = new TvIdPersistence(placesOf(tv));
  const getAuthData = vi.fn(
    async (): Promise<AuthRecord | null> =>
      login && { token: '', userId: 'user', authenticatedAt: '', ...login },
  );
  let corrected: AuthRecord | null = null;
  const updateAuthData = async (change: (stored: AuthReading) => AuthRecord | null) => {
    const record = await getAuthData();
    corrected = change(record ? { kind: 'found', record } : { kind: 'empty' });
    return corrected !== null;
  };
  const manager = new TvIdentityManager(
    persistence,
    new TvIdCascade(persistence, { getAuthData, updateAuthData }, tv.random),
    { tryRecoverPairingByDevice: recover },
  );
  return { tv, manager, getAuthData, correctedLogin: () => corrected };
}

const tokenFor = (tvId: string) =>
  `header.${Buffer.from(JSON.stringify({ tv_id: tvId })).toString('base64url')}.signature`;

function breakWrites(tv: MemoryDevice): void {
  tv.storage.fail('set');
  tv.secureStorage.fail('set');
  tv.files.fail('writeText');
}

describe('the TV id at a start', () => {
  it('is made once and found again', async () => {
    const { tv, manager } = start();
    const [first, second] = await Promise.all([manager.getOrCreate(), manager.getOrCreate()]);
    expect(first).toMatch(CANONICAL);
    expect(second).toBe(first);
    expect(await start({ tv: tv.restart() }).manager.getOrCreate()).toBe(first);
  });

  it("is the server's own in the login, whatever is stored", async () => {
    const { tv, manager } = start();
    await manager.getOrCreate();
    expect(await start({ tv, login: { token: tokenFor(B) } }).manager.getOrCreate()).toBe(B);
    expect(await start({ tv }).manager.getOrCreate()).toBe(B);
  });

  it('is corrected in a login that has another beside the token', async () => {
    const { manager, correctedLogin } = start({ login: { token: tokenFor(B), tvId: A } });
    expect(await manager.getOrCreate()).toBe(B);
    expect(correctedLogin()).toMatchObject({ token: tokenFor(B), tvId: B });
    const right = start({ login: { token: tokenFor(B), tvId: B } });
    await right.manager.getOrCreate();
    expect(right.correctedLogin()).toBeNull();
  });

  it('is taken over from a login of an older version', async () => {
    const { tv, manager } = start({ login: { token: 'opaque', tvId: A } });
    expect(await manager.getOrCreate()).toBe(A);
    expect(await start({ tv }).manager.getOrCreate()).toBe(A);
  });

  it('stays the same for this run when nothing can store it, and is stored when that works again', async () => {
    const { tv, manager } = start();
    breakWrites(tv);
    const tvId = await manager.getOrCreate();
    expect(tvId).toMatch(CANONICAL);
    expect(await manager.getOrCreate()).toBe(tvId);
    tv.storage.heal();
    expect(await manager.getOrCreate()).toBe(tvId);
    expect(await start({ tv: tv.restart() }).manager.getOrCreate()).toBe(tvId);
  });

  it("is the login's even when that can not be stored", async () => {
    const { tv, manager } = start({ login: { token: tokenFor(B) } });
    breakWrites(tv);
    expect(await manager.getOrCreate()).toBe(B);
  });
});

describe('an id that the server names', () => {
  it('replaces the stored one', async () => {
    const { tv, manager } = start();
    await manager.getOrCreate();
    expect(await manager.syncWithServer(B)).toBe(B);
    expect(await start({ tv }).manager.peek()).toBe(B);
  });

  it('is ignored when it is none', async () => {
    const { manager } = start();
    expect(await manager.syncWithServer('')).toBe('');
    const tvId = await manager.getOrCreate();
    expect(await manager.syncWithServer('fallback_12345678')).toBe(tvId);
    expect(await manager.peek()).toBe(tvId);
  });
});

describe('recovery by device', () => {
  it('puts the recovered id in the place of the one made at this start', async () => {
    const { tv, manager } = start({ recover: async () => PAIRING });
    await manager.getOrCreate();
    expect(await manager.tryRecoverFromServer()).toEqual(PAIRING);
    expect(await manager.syncWithServer(B)).toBe(B);
    expect(await start({ tv }).manager.getOrCreate()).toBe(B);
  });

  it('gives the pairing even when its id can not be stored', async () => {
    const { tv, manager } = start({ recover: async () => PAIRING });
    breakWrites(tv);
    expect(await manager.tryRecoverFromServer()).toEqual(PAIRING);
  });

  it('does not pair a screen again that was reset meanwhile', async () => {
    let answer: (pairing: RecoveredPairing) => void = () => undefined;
    const { manager } = start({ recover: () => new Promise((resolve) => (answer = resolve)) });
    const recovering = manager.tryRecoverFromServer();
    await manager.forceWipe('test');
    answer(PAIRING);
    expect(await recovering).toBeNull();
    expect(await manager.peek()).toBeNull();
  });
});

describe('a wipe', () => {
  it('outlasts whatever was under way before it', async () => {
    const { tv, manager, getAuthData } = start({ login: { token: tokenFor(B) } });
    const earlier = [manager.getOrCreate(), manager.syncWithServer(A)];
    expect(await manager.forceWipe('test')).toBe(true);
    await Promise.all(earlier);
    expect(await manager.peek()).toBeNull();
    getAuthData.mockResolvedValue(null);
    expect(await start({ tv: tv.restart() }).manager.getOrCreate()).toMatch(CANONICAL);
  });

  it('gives a new id to whoever asks after it', async () => {
    const { manager } = start();
    const before = manager.getOrCreate();
    const wipe = manager.forceWipe('test');
    const after = manager.getOrCreate();
    expect(await wipe).toBe(true);
    expect(await after).not.toBe(await before);
    expect(await manager.peek()).toBe(await after);
  });

  it('forgets even an id that nothing could store', async () => {
    const { tv, manager } = start();
    breakWrites(tv);
    const tvId = await manager.getOrCreate();
    tv.storage.heal();
    expect(await manager.forceWipe('test')).toBe(true);
    expect(await manager.getOrCreate()).not.toBe(tvId);
  });

  it('does not claim success when a copy could not be removed, and takes no notice of that copy', async () => {
    const { tv, manager } = start();
    const tvId = await manager.getOrCreate();
    tv.files.fail('delete');
    expect(await manager.forceWipe('test')).toBe(false);
    expect(await manager.getOrCreate()).not.toBe(tvId);
  });
});

it('tells every listener of each change, with the id before it', async () => {
  const { manager } = start();
  const told: unknown[] = [];
  manager.subscribeToChanges(() => {
    throw new Error('broken listener');
  });
  const leave = manager.subscribeToChanges((...change) => told.push(change));
  const tvId = await manager.getOrCreate();
  await manager.peek();
  await manager.syncWithServer(B);
  await manager.forceWipe('test');
  leave();
  await manager.syncWithServer(A);
  expect(told).toEqual([
    [tvId, null],
    [B, tvId],
    [null, B],
  ]);
});
