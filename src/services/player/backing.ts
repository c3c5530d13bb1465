import { withoutAbsent } from '../../lib/withoutAbsent';
import type { Media } from '../media/Media';
import { mediaCacheService } from '../mediaCacheService';
import { safeReload } from '../safeReload';
import { healthEventBatcher } from '../telemetry/healthEventBatcher';

/** What stands behind a playlist when its films fail. The player itself knows nothing of an account. */
export interface Backing {
  /** The file may be at fault, and is fetched again when that goes on. */
  reportUnplayableFile(media: Media): void;
  reportStall(media: Media | null, detail: string): void;
  /** Restarts the logic, which frees every decoder. Settles when the logic runs on. */
  restart(reason: string, source: string): Promise<unknown>;
}

export const accountBacking: Backing = {
  reportUnplayableFile: (media) => void mediaCacheService.reportUnplayableFile(media),
  reportStall: (media, detail) =>
    healthEventBatcher.enqueue({
      eventType: 'media_stall',
      ...withoutAbsent({ mediaId: media?.id, mediaTitle: media?.title }),
      detail,
    }),
  restart: safeReload,
};
