import { failAfter } from '../../../lib/failAfter';

const RECOVERY_LIMIT_MS = 10_000;

/** A player that needs a repair may never answer. */
export function withRecoveryTimeout<T>(operation: Promise<T>, label: string): Promise<T> {
  return failAfter(
    operation,
    RECOVERY_LIMIT_MS,
    () => new Error(`Recovery timeout: ${label} (${RECOVERY_LIMIT_MS}ms)`),
  );
}
