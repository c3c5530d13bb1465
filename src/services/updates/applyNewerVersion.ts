import { errorText } from '../../lib/errorText';
import { device } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { restartPrepared } from '../restart/PreparedRestart';
import { acquireUpdateLock, releaseUpdateLock } from '../restart/updateCoordinator';

const log = getLogger('error-boundary');

/** What fails again and again may be mended in a newer version of the logic. Never rejects. */
export async function applyNewerVersion(): Promise<void> {
  const { updater } = device;
  if (!updater.isEnabled) return;
  try {
    if (!(await updater.check()).isAvailable) return;
  } catch (error) {
    log.debug('Failed to check for updates during error recovery', { error: errorText(error) });
    return;
  }
  const lock = acquireUpdateLock('ota');
  if (!lock.acquired) {
    log.info('Recovery by update left to the flow that runs', { heldBy: lock.heldBy });
    return;
  }
  log.info('Update available during recovery - applying');
  try {
    const { isNew } = await updater.fetch();
    if (!isNew) return;
    await restartPrepared({
      reason: 'error_recovery_ota',
      source: 'ErrorBoundary',
      insists: true,
      onTimeout: (limit) => log.warn('Recovery restart without a complete shutdown', limit),
    });
  } catch (error) {
    log.error('Failed to apply update', { error: errorText(error) });
  } finally {
    releaseUpdateLock('ota');
  }
}
