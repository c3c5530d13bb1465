import { type ReactNode, useRef } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { RecoveryBoundary, type RecoveryRules } from './RecoveryBoundary';

const log = getLogger('media-error-boundary');

const rules: RecoveryRules = {
  log,
  caught: 'Media component error caught',
  status: 'Recuperando mídia...',
  maxRetries: 5,
  baseDelayMs: 1500,
  maxDelayMs: 5000,
  pauseMs: 3000,
  pauseStatus: 'Pulando para próxima mídia...',
};

interface MediaErrorBoundaryProps {
  children: ReactNode;
  mediaId?: string | undefined;
  mediaTitle?: string | undefined;
  onError?: (error: Error) => void;
  onSkipMedia: () => void;
}

/** An item that breaks the screen a second time is skipped: it would break it at every try. */
export function MediaErrorBoundary({
  mediaId,
  mediaTitle,
  onError,
  onSkipMedia,
  children,
}: MediaErrorBoundaryProps) {
  const brokenId = useRef<string | undefined>(undefined);
  return (
    <RecoveryBoundary
      rules={rules}
      {...(mediaTitle && { detail: mediaTitle })}
      onError={(error) => {
        onError?.(error);
        if (mediaId && brokenId.current === mediaId) {
          log.warn('Skipping problematic media', { mediaId, mediaTitle });
          onSkipMedia();
        }
        brokenId.current = mediaId;
      }}
      onPauseOver={onSkipMedia}
    >
      {children}
    </RecoveryBoundary>
  );
}
