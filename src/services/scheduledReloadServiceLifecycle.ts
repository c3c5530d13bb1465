import { HeldManager } from '../lib/HeldManager';
import { scheduledReloadService, type ScheduledReloadService } from './restart/scheduledReloadService';

const CHECK_MS = 60_000;

/** Has the nightly restart look at the clock every minute, for as long as somebody wants it. */
export function lifecycleOf(service: ScheduledReloadService): HeldManager {
  let interval: ReturnType<typeof setInterval> | undefined;
  const start = async () => {
    interval = setInterval(() => service.checkTime(), CHECK_MS);
    await service.loadCompletedWindowKey();
    service.checkTime();
  };
  return new HeldManager(
    () => void start(),
    () => clearInterval(interval),
  );
}

export const scheduledReloadServiceLifecycle = lifecycleOf(scheduledReloadService);

/** @public For a restart that must not meet the nightly one. */
export const stopManagerForOTA = (): void => scheduledReloadServiceLifecycle.stopForAll();
