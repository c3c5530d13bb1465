import { useEffect } from 'react';

import { getLogger } from '../services/logging/getLogger';
import { startPlayer } from './startPlayer';
import { useTokenRefresh } from './useTokenRefresh';

const log = getLogger('lifecycle');

/** What runs for as long as the application is shown, whatever the screen shows. */
export function useTVAppCore(): void {
  useTokenRefresh();
  useEffect(() => {
    log.info('APP_START');
    return startPlayer();
  }, []);
}
