import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('pairing-polling');

const GRACE_PERIOD_MS = 180_000;

/** After an update the first minutes are slow, and a slow screen must not be taken for a stuck one. */
export class PostUpdateGrace {
  private readonly sinceBoot = new Stopwatch();

  get isPostOTAGracePeriodActive(): boolean {
    return this.sinceBoot.isWithin(GRACE_PERIOD_MS);
  }

  /** Called at the start that an update has caused. */
  markPostOTABoot(): void {
    this.sinceBoot.start();
    log.info('Post-OTA boot registrado para watchdog', { gracePeriodMs: GRACE_PERIOD_MS });
  }
}

export const postUpdateGrace = new PostUpdateGrace();
