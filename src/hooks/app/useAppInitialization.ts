import { useEffect, useState } from 'react';

import { device } from '../../platform';
import { getLogger } from '../../services/logging/getLogger';
import { initializeApp, type StartUp } from './initializeApp';

const log = getLogger('lifecycle');

let startUp: StartUp | null = null;

/** Once for each run of the logic, however often the root is drawn anew. Whoever asks later gets the same start-up. */
export function startApp(): StartUp {
  if (!startUp) {
    const { width: screenWidth, height: screenHeight } = device.display.size();
    log.info('APP_START', { timestamp: new Date().toISOString(), screenWidth, screenHeight });
    startUp = initializeApp();
  }
  return startUp;
}

/** Gives whether the start-up has ended. */
export function useAppInitialization(): boolean {
  const [initializationComplete, setInitializationComplete] = useState(false);
  useEffect(() => {
    void startApp().completed.then(() => setInitializationComplete(true));
  }, []);
  return initializationComplete;
}
