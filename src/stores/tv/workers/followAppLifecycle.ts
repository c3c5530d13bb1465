import { subscribeSustainedBackground } from '../../../services/supervision/appLifecycle';
import type { TVStoreApi } from '../state';

/** Tells the connection when nobody sees the screen. It doesn't hear of a short trip to the background. */
export function followAppLifecycle(store: TVStoreApi): void {
  let wasTold = false;
  const tell = (state: 'active' | 'background') =>
    store.getState()._webSocketService?.handleAppStateChange(state);
  subscribeSustainedBackground({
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
