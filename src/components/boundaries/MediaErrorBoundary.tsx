import type { ReactNode } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { RecoveryBoundary, type RecoveryRules } from './RecoveryBoundary';

const log = getLogger('media-error-boundary');

const rules: RecoveryRules = {
  log,
  caught: 'Media component error caught',
  status: 'Recuperando mídia...',
  // An item that breaks the screen a second time would break it at every try.
  maxRetries: 1,
  baseDelayMs: 1500,
  maxDelayMs: 5000,
  pauseMs: 3000,
  pauseStatus: 'Pulando para próxima mídia...',
  pausePurpose: 'skip to next media',
  // Some items in a row may be broken while the others are fine.
  cyclesBeforeReload: 10,
};

interface MediaErrorBoundaryProps {
  children: ReactNode;
  mediaId?: string | undefined;
  mediaTitle?: string | undefined;
  onError?: (error: Error) => void;
  onSkipMedia: () => void;
}

/** The boundary of the playlist: it goes on with the next item when one can't be drawn. */
export function MediaErrorBoundary({ mediaId, mediaTitle, onSkipMedia, ...props }: MediaErrorBoundaryProps) {
  return (
    <RecoveryBoundary
      {...props}
      rules={rules}
      detail={mediaTitle}
      context={{ mediaId, mediaTitle }}
      onCycleReset={() => {
        log.info('Skipping problematic media', { mediaId, mediaTitle });
        onSkipMedia();
      }}
    />
  );
}
