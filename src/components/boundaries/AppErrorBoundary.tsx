/*
 * Wraps the application in an ErrorBoundary and writes what it catches to the lifecycle log, with
 * stacks at full length where describeError cuts them at 500 characters.
 */
import type { ReactNode } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { appVersion } from './appVersion';
import { ErrorBoundary } from './ErrorBoundary';

const log = getLogger('lifecycle');

/** The last boundary: whatever escapes all others starts the whole application anew. */
export function AppErrorBoundary({ children }: { children: ReactNode }) {
  // With resetOnUpdate, a newer version is looked for before this onError runs. Three retries
  // follow; a fourth failure starts the pause.
  return (
    <ErrorBoundary
      maxRetries={3}
      resetOnUpdate
      onError={(error, { componentStack }) =>
        log.error('Critical app error caught by ErrorBoundary', {
          error: error.message,
          stack: error.stack,
          componentStack,
          appVersion: appVersion(),
          timestamp: new Date().toISOString(),
        })
      }
    >
      {children}
    </ErrorBoundary>
  );
}
