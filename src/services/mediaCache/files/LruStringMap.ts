import { BoundedMap } from '../../../lib/BoundedMap';
import { getLogger } from '../../logging/getLogger';

const log = getLogger('media-cache');

/** Texts by key. The log tells when it is too small for the playlists of a screen. */
export class LruStringMap extends BoundedMap<string> {
  constructor(maxSize: number, label: string) {
    super(maxSize, (key) =>
      log.debug(`LRU eviction ${label} - removendo entrada mais antiga`, {
        evictedKey: key.slice(0, 8),
        maxSize,
      }),
    );
  }
}
