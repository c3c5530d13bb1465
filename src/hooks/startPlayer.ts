import { initializeApp } from './app/initializeApp';
import { followAppLifecycle } from './app/useAppLifecycleWebSocket';

/** Brings a fresh start to a connected screen, without drawing it. Returns the way to stop following the device. */
export function startPlayer(): () => void {
  void initializeApp();
  return followAppLifecycle();
}
