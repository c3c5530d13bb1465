import type { ReactNode } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { RecoveryBoundary, type RecoveryRules } from './RecoveryBoundary';

const rules: RecoveryRules = {
  log: getLogger('pairing-error-boundary'),
  caught: 'Pairing component error caught',
  status: 'Reconectando...',
  maxRetries: 10,
  baseDelayMs: 1000,
  maxDelayMs: 5000,
  pauseMs: 15_000,
  pauseStatus: 'Aguardando para tentar novamente...',
};

interface PairingErrorBoundaryProps {
  children: ReactNode;
  onError?: (error: Error) => void;
  onReconnect: () => void;
}

/** A pairing screen that fails may have been drawn from a broken connection: each retry comes with a new one. */
export function PairingErrorBoundary({ onReconnect, ...props }: PairingErrorBoundaryProps) {
  return <RecoveryBoundary {...props} rules={rules} onRetry={onReconnect} onExhausted={onReconnect} />;
}
