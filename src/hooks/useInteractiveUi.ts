import { useEffect } from 'react';

import { registerInteractiveUi } from '../services/remoteControl/interactiveUi';

/** For a screen that uses the direction keys itself: the hidden sequences rest while it is shown. */
export function useInteractiveUi(id: string, enabled = true): void {
  useEffect(() => (enabled ? registerInteractiveUi(id) : undefined), [id, enabled]);
}
