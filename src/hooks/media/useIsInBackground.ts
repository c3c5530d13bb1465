import { useEffect, useState } from 'react';

import { isForeground, subscribeSustainedBackground } from '../../services/supervision/appLifecycle';

/** Whether another application has the screen, and not just for a moment. */
export function useIsInBackground(): boolean {
  const [isInBackground, setIsInBackground] = useState(() => !isForeground());
  useEffect(
    () =>
      subscribeSustainedBackground({
        onForeground: () => setIsInBackground(false),
        onSustainedBackground: () => setIsInBackground(true),
      }),
    [],
  );
  return isInBackground;
}
