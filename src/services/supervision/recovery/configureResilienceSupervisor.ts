import { getLogger } from '../../logging/getLogger';
import { activeUpdateFlow } from '../../restart/updateCoordinator';
import { readReloadHistory, safeReload } from '../../safeReload';
import { updateService } from '../../updates/updateService';
import { getUpdateStatus } from '../../updates/updateStatus';
import { resilienceSupervisor } from '../ResilienceSupervisor';
import { enterSafeMode } from './safeMode';

const log = getLogger('resilience');

/** Gives the supervisor its means. They stand apart from it since some of them report to it themselves. */
export async function configureResilienceSupervisor(): Promise<void> {
  resilienceSupervisor.configure({
    isOtaAvailable() {
      const { isUpdatePending, isUpdateAvailable } = getUpdateStatus();
      return isUpdatePending || isUpdateAvailable;
    },
    async applyOta() {
      if (!getUpdateStatus().isUpdatePending) await updateService.downloadUpdate();
      await updateService.applyUpdate();
    },
    dryReload: (reason, source) => safeReload(reason, source),
    enterSafeMode: (reason) => enterSafeMode(reason),
    readReloadHistory,
    activeUpdateFlow,
  });
  log.info('ResilienceSupervisor configurado (escada OTA-first)');
}
