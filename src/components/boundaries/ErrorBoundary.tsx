import type { ErrorInfo, ReactNode } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { applyNewerVersion } from '../../services/updates/applyNewerVersion';
import { appVersion } from './appVersion';
import { RecoveryBoundary } from './RecoveryBoundary';

const log = getLogger('error-boundary');

interface ErrorBoundaryProps {
  children: ReactNode;
  fallback?: ReactNode;
  maxRetries?: number;
  /** Without it, what has failed stays away until the application restarts. */
  enableAutoRecovery?: boolean;
  /** Looks for a newer version at each failure, and not only when nothing else has helped. */
  resetOnUpdate?: boolean;
  onError?: (error: Error, info: ErrorInfo) => void;
  onForceReconnect?: () => void;
}

/** The boundary of a whole screen. When its retries are used up, a newer version of the logic may help. */
export function ErrorBoundary({
  maxRetries = 5,
  enableAutoRecovery = true,
  resetOnUpdate = false,
  onError,
  onForceReconnect,
  ...props
}: ErrorBoundaryProps) {
  return (
    <RecoveryBoundary
      {...props}
      rules={{
        log,
        caught: 'ErrorBoundary caught an error',
        describe: describeError,
        status: 'Recuperando sistema...',
        maxRetries: enableAutoRecovery ? maxRetries : 0,
        baseDelayMs: 2000,
        maxDelayMs: 10_000,
        pauseMs: 15_000,
        pauseStatus: 'Aguardando para tentar novamente...',
      }}
      footer={`Quenvaris v${appVersion()}`}
      onError={(error, info) => {
        if (resetOnUpdate) void applyNewerVersion();
        onError?.(error, info);
      }}
      onExhausted={() => {
        void applyNewerVersion();
        onForceReconnect?.();
      }}
    />
  );
}

export const describeError = (error: Error, componentStack: string): object => ({
  errorName: error.name,
  errorMessage: error.message,
  errorStack: error.stack?.slice(0, 500),
  componentStack: componentStack.slice(0, 500),
  timestamp: new Date().toISOString(),
});
