/*
 * Repeats a scan when the app comes back to the foreground after a location error, since the cause
 * may have been mended in the settings meanwhile. An effect remembers the error, a lifecycle event
 * checks whether the absence counts, and a short timer then runs the retry. What has to survive
 * between renders lies in refs.
 */
import { useEffect, useRef } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { errorText } from '../../lib/errorText';
import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../../services/logging/getLogger';
import { NetworkConfigService } from '../../services/network/NetworkConfigService';
import { type AppLifecycleEvent, subscribeAppLifecycle } from '../../services/supervision/appLifecycle';

const log = getLogger('use-location-service-listener');

const SHORTEST_VISIT_MS = 500;
const RETRY_DELAY_MS = 300;
const DEBOUNCE_MS = 1000;

interface LocationServiceListenerOptions {
  isVisible: boolean;
  error: string | null;
  onRetry: () => Promise<void>;
  onClearError?: () => void;
}

/** Scans again when somebody comes back from the settings, where the location service can be switched on. */
export function useLocationServiceListener(options: LocationServiceListenerOptions): void {
  const { isVisible, error } = options;
  const hasSeenError = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const sinceRetry = useRef(new Stopwatch());
  /** The system's question about the permission looks like a trip. Asked anew at its end, it would never end. */
  const isOwnQuestion = useRef(false);

  useEffect(() => {
    if (!isVisible) hasSeenError.current = false;
    else if (isLocationServiceError(error)) {
      hasSeenError.current = true;
      log.debug('Location error detected, will retry on return');
    }
  }, [isVisible, error]);

  const retry = useEventCallback(async () => {
    if (sinceRetry.current.isWithin(DEBOUNCE_MS)) {
      log.debug('Retry debounced');
      return;
    }
    // Started before the wait, so the 1000 ms count from the beginning of a scan, not from its
    // end.
    sinceRetry.current.start();
    log.info('Retrying scan after returning from Location Settings');
    options.onClearError?.();
    try {
      await options.onRetry();
      hasSeenError.current = false;
      log.info('Retry successful after Location Settings return');
    } catch (failure) {
      log.warn('Retry failed', { error: errorText(failure) });
    }
  });

  const follow = useEventCallback(({ phase, backgroundDurationMs }: AppLifecycleEvent) => {
    // Noted on the way out, because by the time the app is back the question may already be
    // answered.
    if (phase === 'background') isOwnQuestion.current = NetworkConfigService.isAskingForPermission;
    if (phase !== 'foreground') return;
    log.debug('App returned to foreground');
    // The remembered error counts even when the current text has been cleared or replaced by
    // another.
    const hasError = hasSeenError.current || isLocationServiceError(error);
    if (!isVisible || !hasError || isOwnQuestion.current || backgroundDurationMs < SHORTEST_VISIT_MS) return;
    log.info('Conditions met for auto-retry');
    // A newer return replaces a waiting retry, so at most one is pending.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => void retry(), RETRY_DELAY_MS);
  });

  useEffect(() => {
    const leave = subscribeAppLifecycle(follow);
    return () => {
      leave();
      clearTimeout(timer.current);
    };
  }, [follow]);
}

/**
 * Matches anywhere in the text and in either case, so "Permissao de localizacao necessaria" counts
 * as well as a service that is switched off.
 */
export function isLocationServiceError(text: string | null): boolean {
  return text !== null && /location|localizacao|gps/i.test(text);
}
