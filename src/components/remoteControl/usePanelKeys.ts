import { useEffect, useId, useRef } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { useInteractiveUi } from '../../hooks/useInteractiveUi';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import { getLogger } from '../../services/logging/getLogger';

const log = getLogger('tv-event-monitor');

const FORGOTTEN_MS = 300_000;

interface PanelKeys {
  /** Something goes on that must not be cut short. */
  isBusy?: boolean;
  /** Changes while somebody is there without pressing keys, as a text does under the on-screen keyboard. */
  activity?: unknown;
  onBack: () => void;
  /** Nobody has been there for five minutes, and the shop's content lies underneath. */
  onForgotten: () => void;
}

/** For a panel over the content: while it is drawn, it has the remote control to itself. */
export function usePanelKeys({ isBusy = false, activity, onBack, onForgotten }: PanelKeys): void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const restart = useEventCallback(() => {
    clearTimeout(timer.current);
    if (!isBusy) timer.current = setTimeout(onForgotten, FORGOTTEN_MS);
  });
  useEffect(() => {
    restart();
    return () => clearTimeout(timer.current);
  }, [restart, isBusy, activity]);

  useEffect(() => log.debug('Modal visible - blocking all secret sequences'), []);
  // An update that opened now would lie unseen beneath the panel, and take its Back.
  useInteractiveUi(useId());
  useRemoteKeys({
    hidesKeys: true,
    onPress(key) {
      restart();
      if (key === 'back') onBack();
      return true;
    },
  });
}
