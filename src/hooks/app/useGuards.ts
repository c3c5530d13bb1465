import { useEffect, useState } from 'react';

import type { HeldManager } from '../../lib/HeldManager';
import { getLogger } from '../../services/logging/getLogger';
import { backgroundDeadmanSwitch, kioskGuard, livenessWatchdog } from '../../services/supervision/guards';
import { type KeepAwakeOptions, ScreenKeeper } from '../../services/supervision/keepAwake';

interface GuardOptions {
  enabled?: boolean;
}

/**
 * The player's guards run from its start on, whatever becomes of what it draws. These hold them for a component too.
 */
export const useLivenessWatchdog = holding(
  livenessWatchdog,
  'use-liveness-watchdog',
  'Liveness watchdog desabilitado via prop',
);
export const useKioskForegroundEnforcer = holding(
  kioskGuard,
  'use-kiosk-foreground-enforcer',
  'Kiosk foreground enforcer desabilitado via prop',
);
export const useBackgroundDeadmanSwitch = holding(
  backgroundDeadmanSwitch,
  'use-bg-deadman-switch',
  'Background deadman switch desabilitado via prop',
);

function holding(guard: HeldManager, tag: string, disabledText: string) {
  const log = getLogger(tag);
  return function useGuard({ enabled = true }: GuardOptions = {}): void {
    useEffect(() => (enabled ? guard.registerConsumer() : log.debug(disabledText)), [enabled]);
  };
}

/** Keeps the screen lit under a tag of its own for as long as the component is mounted. */
export function useKeepAwake(options: KeepAwakeOptions = {}) {
  const wanted = JSON.stringify(options);
  const [keeper, setKeeper] = useState(() => ({ wanted, held: new ScreenKeeper(options) }));
  if (keeper.wanted !== wanted) setKeeper({ wanted, held: new ScreenKeeper(options) });
  const { held } = keeper;
  useEffect(() => held.start(), [held]);
  const { isActive, monitoringEnabled, activate, deactivate, toggle, forceReactivate } = held;
  return { isActive, monitoringEnabled, isAvailable: true, activate, deactivate, toggle, forceReactivate };
}
