/** The second road to a pairing, over HTTP, and the watchdog over what follows a pairing. */
export {
  ensureLayer2PollingActive,
  isPairingPollingActive,
  startPairingPolling,
  stopPairingPolling,
} from './pairingPolling/pairingPolling';
export { clearPairingPermanentStop, isPairingPermanentlyStopped } from './pairingPolling/pollingLatch';
export { isPostOTAGracePeriodActive, markPostOTABoot } from './pairingPolling/postOTAGrace';
export { clearStuckStateWatchdog, startStuckStateWatchdog } from './pairingPolling/stuckStateWatchdog';
