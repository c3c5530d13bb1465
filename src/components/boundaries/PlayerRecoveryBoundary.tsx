/*
 * Sets the pace at which a failed part of the player is drawn again, and leaves the catching,
 * counting and waiting to RecoveryBoundary.
 */
import type { ReactNode } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { RecoveryBoundary, type RecoveryRules } from './RecoveryBoundary';

const rules: RecoveryRules = {
  log: getLogger('player-recovery-boundary'),
  caught: 'Component error caught',
  status: 'Reconectando...',
  maxRetries: 10,
  baseDelayMs: 1000,
  maxDelayMs: 5000,
  pauseMs: 10_000,
  pauseStatus: 'Aguardando para tentar novamente...',
};

interface PlayerRecoveryBoundaryProps {
  children: ReactNode;
  onError?: (error: Error) => void;
  onForceReconnect?: () => void;
  silent?: boolean;
}

export function PlayerRecoveryBoundary({ onForceReconnect, ...props }: PlayerRecoveryBoundaryProps) {
  // The reconnect runs as the 10 s pause begins, so a new connection has that time to come up
  // before the children are drawn again.
  return <RecoveryBoundary {...props} rules={rules} onExhausted={onForceReconnect} />;
}
