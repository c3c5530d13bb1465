/** Notices by the gaps between its own ticks that the logic stands still for long, again and again. */
import { errorText } from '../../lib/errorText';
import { uptimeMs } from '../../lib/Stopwatch';
import { device } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { persistHeartbeat } from './appHeartbeatPersistence';
import { isForeground, subscribeAppLifecycle } from './appLifecycle';
import { nativeBeat } from './nativeWatchdogBridge';
import { resilienceSupervisor } from './ResilienceSupervisor';

const log = getLogger('liveness-watchdog');

export const HEART_TICK_INTERVAL_MS = 5_000;
export const FROZEN_GAP_MS = 30_000;
export const FROZEN_STREAK_THRESHOLD = 2;

interface LivenessOptions {
  tickIntervalMs?: number;
  frozenGapMs?: number;
  streakThreshold?: number;
  recover?: () => unknown;
  foreground?: () => boolean;
  /** Milliseconds on a clock that can't be set. */
  now?: () => number;
}

export function evaluateTickGap(now: number, last: number, frozenGapMs = FROZEN_GAP_MS) {
  const gapMs = now - last;
  return { anomalous: gapMs > frozenGapMs, gapMs };
}

/** Each tick is also a heartbeat. Returns the stop. */
export function startLivenessWatchdog({
  tickIntervalMs = HEART_TICK_INTERVAL_MS,
  frozenGapMs = FROZEN_GAP_MS,
  streakThreshold = FROZEN_STREAK_THRESHOLD,
  recover = () =>
    void resilienceSupervisor.reportUnhealthy({
      kind: 'runtime_frozen',
      detail: `gap streak ${streakThreshold}`,
      fatal: true,
    }),
  foreground = isForeground,
  now = uptimeMs,
}: LivenessOptions = {}): () => void {
  let lastTick = now();
  let streak = 0;
  let hasFired = false;

  const tick = () => {
    const { anomalous, gapMs } = evaluateTickGap(now(), lastTick, frozenGapMs);
    lastTick = now();
    persistHeartbeat();
    if (anomalous && foreground()) return suspect(gapMs);
    if (streak > 0) log.debug('LIVENESS: tick saudável — streak resetado', { previous: streak });
    streak = 0;
    hasFired = false;
  };

  const suspect = (gapMs: number) => {
    streak += 1;
    log.warn('LIVENESS: gap anômalo entre ticks (possível freeze do runtime)', {
      gapMs,
      frozenGapMs,
      streak,
      streakThreshold,
    });
    if (streak < streakThreshold || hasFired) return;
    log.error('LIVENESS: runtime congelado confirmado — acionando recuperação', { streak });
    try {
      recover();
      hasFired = true;
    } catch (error) {
      log.error('LIVENESS: recuperação falhou', { error: errorText(error) });
    }
  };

  const stopTicks = device.timers.every(tickIntervalMs, tick);
  const leave = subscribeAppLifecycle(({ phase }) => {
    if (phase === 'sustained-background') return;
    // Else the package's watchdog would last have heard "in front", and then nothing.
    nativeBeat(Date.now(), phase === 'foreground');
    // Where a system lets nothing run behind it, the first tick after each visit comes late.
    lastTick = now();
    streak = 0;
  });
  log.info('Liveness watchdog ativado', { tickIntervalMs, frozenGapMs, streakThreshold });
  return () => {
    stopTicks();
    leave();
    log.debug('Liveness watchdog desativado');
  };
}
