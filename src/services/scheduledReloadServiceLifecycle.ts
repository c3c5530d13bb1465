import { HeldManager } from '../lib/HeldManager';
import { scheduledReloadService, type ScheduledReloadService } from './restart/scheduledReloadService';
import { subscribeAppLifecycle } from './supervision/appLifecycle';

const CHECK_MS = 60_000;

/** Has the nightly restart look at the clock every minute, and at each return, for as long as somebody wants it. */
export function lifecycleOf(service: ScheduledReloadService): HeldManager {
  let interval: ReturnType<typeof setInterval> | undefined;
  let leave = () => undefined as void;
  const start = async () => {
    leave = subscribeAppLifecycle(service.followLifecycle);
    interval = setInterval(() => service.checkTime(), CHECK_MS);
    await service.loadCompletedWindowKey();
    service.checkTime();
  };
  return new HeldManager(
    () => void start(),
    () => {
      clearInterval(interval);
      leave();
    },
  );
}

export const scheduledReloadServiceLifecycle = lifecycleOf(scheduledReloadService);

/** @public For a restart that must not meet the nightly one. */
export const stopManagerForOTA = (): void => scheduledReloadServiceLifecycle.stopForAll();
