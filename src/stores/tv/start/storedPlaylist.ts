import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { persistenceService } from '../../../services/persistenceService';
import { holdsLogin } from '../session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

/** Shows what the screen played last, and looks for the newest without waiting for a connection. Never rejects. */
export async function startPlaylist(store: TVStoreApi): Promise<void> {
  await restorePlaylist(store);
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
    const medias = await Promise.all(known.map((media) => mediaCacheService.reconcileMediaState(media)));
    const { _mediaController: controller, _rawMedias } = store.getState();
    // The server may have been faster, and knows better.
    if (!controller || !holdsLogin(store.getState()) || _rawMedias.length > 0) return;
    log.info('Restaurando playlist do storage', { count: medias.length });
    await controller.setMedias(medias);
    const shown = stored?.medias[stored.currentMediaIndex ?? 0]?.id;
    const index = store.getState().medias.findIndex(({ id }) => id === shown);
    if (index > 0) await controller.goToMedia(index);
  });
}
