import { useEffect } from 'react';

import { subscribeSustainedBackground } from '../../services/supervision/appLifecycle';
import { useTVStore } from '../../stores/tv/tvStore';

/** Tells the connection when nobody sees the screen. It doesn't hear of a short trip to the background. */
export function useAppLifecycleWebSocket(): void {
  useEffect(followAppLifecycle, []);
}

/** Returns the way to stop. */
export function followAppLifecycle(): () => void {
  let wasTold = false;
  const tell = (state: 'active' | 'background') =>
    useTVStore.getState()._webSocketService?.handleAppStateChange(state);
  return subscribeSustainedBackground({
    onSustainedBackground() {
      wasTold = true;
      tell('background');
    },
    onForeground() {
      if (wasTold) tell('active');
      wasTold = false;
    },
  });
}
