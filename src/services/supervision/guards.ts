/** Those that watch over the player. Each runs once, for as long as somebody holds it. */
import { HeldManager } from '../../lib/HeldManager';
import { startBackgroundDeadmanSwitch } from './kiosk/backgroundDeadmanSwitch';
import { ScreenKeeper } from './keepAwake';
import { kioskForegroundEnforcer } from './kiosk/kioskForegroundEnforcer';
import { startLivenessWatchdog } from './livenessWatchdog';

export const livenessWatchdog = guard(startLivenessWatchdog);
export const kioskGuard = guard(kioskForegroundEnforcer.start);
export const backgroundDeadmanSwitch = guard(startBackgroundDeadmanSwitch);
export const screenKeeper = guard(new ScreenKeeper().start);

function guard(start: () => () => void): HeldManager {
  let stop: (() => void) | undefined;
  return new HeldManager(
    () => {
      stop = start();
    },
    () => stop?.(),
  );
}
