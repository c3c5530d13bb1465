import { errorText } from '../../lib/errorText';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('ota-cleanup');

export interface OtaCleanupStepResult {
  module: string;
  success: boolean;
  /** Only of a step that failed. */
  error?: string;
  durationMs: number;
}

export interface OtaCleanupReport {
  success: boolean;
  totalDurationMs: number;
  results: OtaCleanupStepResult[];
  failedModules: string[];
}

/**
 * Brings what runs for long to rest before the logic restarts, all at once, since none has to wait for another. One
 * that fails keeps nobody from its rest. Never rejects.
 */
export async function performOTACleanup(
  steps: readonly (readonly [module: string, rest: () => unknown])[],
): Promise<OtaCleanupReport> {
  log.info('🧹 Starting OTA cleanup - coordinating module shutdowns');
  const startedAt = uptimeMs();
  const results = await Promise.all(steps.map(([module, rest]) => runStep(module, rest)));
  const totalDurationMs = since(startedAt);
  const failed = results.filter(({ success }) => !success);
  const failedModules = failed.map(({ module }) => module);
  if (failed.length > 0) {
    log.warn('⚠️ Some modules failed to cleanup', {
      successCount: results.length - failed.length,
      totalCount: results.length,
      failedModules,
      errors: failed.map(({ error }) => error),
      totalDurationMs,
    });
  } else log.info('✅ OTA cleanup complete', { modulesCleanedUp: results.length, totalDurationMs });
  return { success: failed.length === 0, totalDurationMs, results, failedModules };
}

async function runStep(module: string, rest: () => unknown): Promise<OtaCleanupStepResult> {
  const startedAt = uptimeMs();
  try {
    await rest();
    return { module, success: true, durationMs: since(startedAt) };
  } catch (error) {
    return { module, success: false, error: errorText(error), durationMs: since(startedAt) };
  }
}

const since = (startedAt: number): number => Math.round(uptimeMs() - startedAt);
