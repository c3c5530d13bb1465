import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { guarded } from '../../../lib/guarded';
import { sleep } from '../../../lib/sleep';
import { getLogger } from '../../../services/logging/getLogger';
import type { Media } from '../../../services/media/Media';
import { isOnDisk } from '../../../services/media/playability';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { persistenceService } from '../../../services/persistenceService';
import { holdsLogin } from '../session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

const MOST_LATE_LOOKS = 6;
const PAUSE_BETWEEN_LOOKS = { baseMs: 5_000, maxMs: 120_000 };

/** Shows what the screen played last, and looks for the newest without waiting for a connection. Never rejects. */
export async function startPlaylist(store: TVStoreApi): Promise<void> {
  await restorePlaylist(store);
  void lookAgain(store);
  if (!holdsLogin(store.getState())) return;
  await guarded(log.warn, 'Falha ao carregar playlist inicial (não crítico)', () =>
    store.getState().refreshMediasNow('initialize'),
  );
}

/** At the item that was on the screen. */
async function restorePlaylist(store: TVStoreApi): Promise<void> {
  await guarded(log.warn, 'Falha ao restaurar playlist persistida', async () => {
    const stored = (await persistenceService.getCompleteState())?.mediaState;
    // The cache also knows what isn't in schedule now, such as the evening's items at noon.
    const cached = await mediaCacheService.getCachedMediaList();
    const known = cached.length > 0 ? cached : (stored?.medias ?? []);
    if (known.length === 0) return;
    const medias = await reconcile(known);
    const lastPlayed = medias.some(isOnDisk) ? [] : await reconcile(stored?.medias ?? []);
    const { _mediaController: controller, _rawMedias } = store.getState();
    // The server may have been faster, and knows better.
    if (!controller || !holdsLogin(store.getState()) || _rawMedias.length > 0) return;
    log.info('Restaurando playlist do storage', { count: medias.length });
    if (lastPlayed.length > 0) controller.resume(lastPlayed);
    await controller.setMedias(medias);
    const shown = stored?.medias[stored.currentMediaIndex ?? 0]?.id;
    const index = store.getState().medias.findIndex(({ id }) => id === shown);
    if (index > 0) await controller.goToMedia(index);
  });
}

function reconcile(medias: readonly Media[]): Promise<Media[]> {
  return Promise.all(medias.map((media) => mediaCacheService.reconcileMediaState(media)));
}

/** A disk that was too busy for the start has it all the same, and without a network nobody else would ask again. */
async function lookAgain(store: TVStoreApi): Promise<void> {
  const { _mediaController: controller } = store.getState();
  for (let attempt = 1; attempt <= MOST_LATE_LOOKS; attempt += 1) {
    await sleep(computeBackoffDelay({ attempt, ...PAUSE_BETWEEN_LOOKS }));
    const { connected, _rawMedias, _mediaController, loadPersistedAuthData } = store.getState();
    if (connected || _rawMedias.length > 0 || _mediaController !== controller) return;
    if (await loadPersistedAuthData()) await restorePlaylist(store);
  }
}
