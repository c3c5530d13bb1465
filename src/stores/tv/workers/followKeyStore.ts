import { guarded } from '../../../lib/guarded';
import { keepTrying } from '../../../lib/keepTrying';
import { getLogger } from '../../../services/logging/getLogger';
import { devicePlaces } from '../../../services/persistence/storagePlaces';
import { safeReload } from '../../../services/safeReload';

const log = getLogger('tv-store');

const PAUSES = { baseMs: 60_000, maxMs: 600_000 };

/** A key store that hangs takes files and films with it until the next process, which leaves it alone. */
export function followKeyStore(): void {
  devicePlaces.secureStorage.onLoss(() => void keepTrying(restart, PAUSES));
}

/** Only comes back when it wasn't allowed, or has failed. */
async function restart(): Promise<false> {
  await guarded(log.warn, 'Falha ao reiniciar sem o cofre de segredos', () =>
    safeReload('key_store_lost', 'followKeyStore'),
  );
  return false;
}
