import { keepTrying } from '../../../lib/keepTrying';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import { playStored } from '../playlist/playStored';
import { holdsLogin } from '../login/session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

const LATE_LOOKS = { baseMs: 5_000, maxMs: 120_000, mostAttempts: 6, isLater: true };

/** Shows what the screen played last. Never rejects. */
export async function restorePlaylist(store: TVStoreApi): Promise<void> {
  if (await store.getState().loadPersistedAuthData()) await playStored(store);
}

/** Doesn't wait for a connection. Never rejects. */
export async function lookForNewest(store: TVStoreApi): Promise<void> {
  void lookAgain(store);
  if (!holdsLogin(store.getState())) return;
  await guarded(log.warn, 'Falha ao carregar playlist inicial em background (não crítico)', () =>
    store.getState().refreshMediasNow('initialize'),
  );
}

/** A disk that was too busy for the start has it all the same, and without a network nobody else would ask again. */
async function lookAgain(store: TVStoreApi): Promise<void> {
  const { _mediaController: controller } = store.getState();
  await keepTrying(async () => {
    const { connected, _rawMedias, _mediaController, loadPersistedAuthData } = store.getState();
    if (connected || _rawMedias.length > 0 || _mediaController !== controller) return true;
    if (await loadPersistedAuthData()) await playStored(store);
    return false;
  }, LATE_LOOKS);
}
