import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { guarded } from '../../../lib/guarded';
import { sleep } from '../../../lib/sleep';
import { getLogger } from '../../../services/logging/getLogger';
import { playStored } from '../playlist/playStored';
import { holdsLogin } from '../session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

const MOST_LATE_LOOKS = 6;
const PAUSE_BETWEEN_LOOKS = { baseMs: 5_000, maxMs: 120_000 };

/** Shows what the screen played last. Never rejects. */
export async function restorePlaylist(store: TVStoreApi): Promise<void> {
  if (await store.getState().loadPersistedAuthData()) await playStored(store);
}

/** Doesn't wait for a connection. Never rejects. */
export async function lookForNewest(store: TVStoreApi): Promise<void> {
  void lookAgain(store);
  if (!holdsLogin(store.getState())) return;
  await guarded(log.warn, 'Falha ao carregar playlist inicial (não crítico)', () =>
    store.getState().refreshMediasNow('initialize'),
  );
}

/** A disk that was too busy for the start has it all the same, and without a network nobody else would ask again. */
async function lookAgain(store: TVStoreApi): Promise<void> {
  const { _mediaController: controller } = store.getState();
  for (let attempt = 1; attempt <= MOST_LATE_LOOKS; attempt += 1) {
    await sleep(computeBackoffDelay({ attempt, ...PAUSE_BETWEEN_LOOKS }));
    const { connected, _rawMedias, _mediaController, loadPersistedAuthData } = store.getState();
    if (connected || _rawMedias.length > 0 || _mediaController !== controller) return;
    if (await loadPersistedAuthData()) await playStored(store);
  }
}
