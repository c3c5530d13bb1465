import { persistenceService } from '../../../services/persistenceService';
import type { TVStoreApi } from '../state';

/** Where the key-value store is gone, a screen without a network plays its playlist: it has neither prices nor a page. */
export async function recoverConfigMode({ getState }: TVStoreApi): Promise<void> {
  const { authenticated, connected, tvId } = getState();
  if (!authenticated || !connected) return;
  const mode = await persistenceService.findLostConfigMode(tvId);
  const now = getState();
  // While the disk answered, the screen may have been removed, or the server may have set a mode.
  const isStillLost = now.authenticated && now.tvId === tvId && now.configMode === 'playlist';
  if (mode && isStillLost) await now.switchToConfigMode(mode);
}
