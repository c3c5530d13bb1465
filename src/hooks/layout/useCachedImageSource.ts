import { useEffect, useState } from 'react';

import { PictureSearch } from '../../services/layout/PictureSearch';
import { useTVStore } from '../../stores/tv/tvStore';

export interface CachedImageSource {
  uri: string;
  /** For who draws it, when it can't be drawn. */
  onError: () => void;
}

/** A picture's file when there is one, else its address; null while neither can be shown. */
export function useCachedImageSource(url?: string | null): CachedImageSource | null {
  const [found, setFound] = useState<CachedImageSource & { url: string }>();

  useEffect(() => {
    if (!url) return undefined;
    const search = new PictureSearch(url, (uri) =>
      setFound(uri === null ? undefined : { url, uri, onError: () => search.reject(uri) }),
    );
    const stopFollowing = useTVStore.subscribe(({ connected }, before) => {
      if (connected && !before.connected) search.retryNow();
    });
    return () => {
      stopFollowing();
      search.end();
    };
  }, [url]);

  return found && found.url === url ? found : null;
}
