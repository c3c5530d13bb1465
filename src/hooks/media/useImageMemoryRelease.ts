import { useEffect, useRef } from 'react';

import { guarded } from '../../lib/guarded';
import { device } from '../../platform';
import { getDeviceCapability } from '../../services/device/deviceCapability';
import { getLogger } from '../../services/logging/getLogger';

const log = getLogger('image-memory');

/** On a device with little memory, the pictures of earlier items go as soon as another item is shown. */
export function useImageMemoryRelease(displayedId: string | undefined): void {
  const previousId = useRef<string | undefined>(undefined);
  useEffect(() => {
    const previous = previousId.current;
    previousId.current = displayedId;
    if (!previous || previous === displayedId || !getDeviceCapability().releaseImageMemoryOnChange) return;
    void guarded(log.debug, 'Falha ao liberar memory-cache de imagem', () =>
      device.images.clearMemoryCache(),
    );
    log.debug('memory-cache de imagem liberado na troca de mídia');
  }, [displayedId]);
}
