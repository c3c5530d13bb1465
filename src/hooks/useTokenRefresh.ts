import { useEffect } from 'react';

import { tokenRefreshServiceLifecycle } from '../services/auth/tokenRefreshServiceLifecycle';

/**
 * Keeps the screen's tokens fresh while the application is mounted. The token lifecycle itself tells the store and the
 * HTTP client of each new one.
 */
export function useTokenRefresh(): void {
  useEffect(() => tokenRefreshServiceLifecycle.registerConsumer(), []);
}
