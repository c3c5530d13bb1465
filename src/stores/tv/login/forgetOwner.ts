/** What the screen holds of its account goes before another one has it, in memory as on the disk. */
import { guarded } from '../../../lib/guarded';
import { keepTrying } from '../../../lib/keepTrying';
import { getLogger } from '../../../services/logging/getLogger';
import { persistenceService } from '../../../services/persistenceService';
import { useLocalModeStore } from '../../localModeStore';
import { endSession, holdsLogin } from './session';
import type { TVStoreApi } from '../state';
import { stopTimers } from '../stopTimers';
import { forgetAccount } from '../workers/workers';

const log = getLogger('tv-factory-reset');

const WIPE_AGAIN = { baseMs: 5_000, maxMs: 600_000, isLater: true };

/** Leaves the screen its identity and its connection. To be called while `removalInProgress` is set. Never rejects. */
export async function forgetOwner(store: TVStoreApi): Promise<void> {
  await forgetInMemory(store);
  // Before anything is removed: whatever ends this early, the screen waits for another account.
  await useLocalModeStore.getState().setMode('account');
  await forgetAccount(store);
  if (await wipeStorage()) return;
  // A busy disk would bring the old login back at the next start.
  const wipeLogin = () =>
    guarded(log.warn, 'Falha clearCompleteState; tentando mais tarde', async () => {
      await persistenceService.clearCompleteState();
      return true;
    });
  void keepTrying(async () => holdsLogin(store.getState()) || (await wipeLogin()) === true, WIPE_AGAIN);
}

/** A login that was lost leaves its playlist for the day when it comes back, but not for another account. */
export async function makeRoomFor(store: TVStoreApi, userId: string): Promise<void> {
  const last = store.getState().userId ?? (await persistenceService.getCompleteState())?.userId;
  if (!last || last === userId || store.getState().removalInProgress) return;
  log.info('Outra conta assume a tela — limpando a anterior');
  store.setState({ removalInProgress: true });
  try {
    await forgetOwner(store);
  } finally {
    store.setState({ removalInProgress: false });
  }
}

/** Comes first: from here on nothing of the old owner is to be seen, however long the rest takes. */
async function forgetInMemory(store: TVStoreApi): Promise<void> {
  stopTimers(store, '_priceTableFetchTimeout');
  // The stored login goes last: a power cut in between must not leave pictures on a screen without an owner.
  endSession(store, { keepStored: true });
  store.setState({
    medias: [],
    _rawMedias: [],
    currentMediaIndex: 0,
    configMode: 'playlist',
    priceTable: null,
    priceTableCache: null,
    error: null,
  });
  // The engine would bring the old playlist back at its next look at the schedules.
  await guarded(log.warn, 'Falha ao esvaziar a playlist em reprodução', () =>
    store.getState()._mediaController?.setMedias([]),
  );
}

/** Tells whether the login is gone. */
async function wipeStorage(): Promise<boolean> {
  const wipes = [
    ['Falha clearAllData; tentando clearCompleteState', () => persistenceService.clearAllData()],
    ['Falha clearCompleteState; tentando clearAuthData', () => persistenceService.clearCompleteState()],
    ['Falha no fallback de auth', () => persistenceService.clearAuthData()],
  ] as const;
  for (const [failureText, wipe] of wipes) {
    const isDone = await guarded(log.warn, failureText, async () => {
      await wipe();
      return true;
    });
    if (isDone) return true;
  }
  return false;
}
