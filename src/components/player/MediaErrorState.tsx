import { useEffect, useMemo } from 'react';

import { useDelayedFlag } from '../../hooks/useDelayedFlag';
import { showContentNotice } from '../../services/player/contentNotice';
import { derivePlayerStatus } from './playerStatus';
import { PlayerStatusScreen } from './PlayerStatusScreen';

interface MediaErrorStateProps {
  isOffline?: boolean;
  isLoadingMedias: boolean;
  hasTimedOut: boolean;
}

/** The status of a playlist without anything to play. A short loss of the connection isn't worth a word. */
export function MediaErrorState({ isOffline = false, isLoadingMedias, hasTimedOut }: MediaErrorStateProps) {
  useEffect(showContentNotice, []);
  const hasLostConnection = useDelayedFlag(isOffline);
  const descriptor = useMemo(
    () => derivePlayerStatus({ isOffline: hasLostConnection, isLoadingMedias, hasTimedOut }),
    [hasLostConnection, isLoadingMedias, hasTimedOut],
  );
  return <PlayerStatusScreen descriptor={descriptor} testID="media-error-state" />;
}
