import { Component, type ErrorInfo, type ReactNode } from 'react';

import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { guardedSync } from '../../lib/guarded';
import { Stopwatch } from '../../lib/Stopwatch';
import type { getLogger } from '../../services/logging/getLogger';
import { safeReload } from '../../services/safeReload';
import { appVersion } from './appVersion';
import { RecoveryStatus } from './RecoveryStatus';

/** What differs from one kind of boundary to the other. */
export interface RecoveryRules {
  log: ReturnType<typeof getLogger>;
  caught: string;
  /** How the log tells what has failed. */
  describe?: (error: Error, componentStack: string) => object;
  retryTexts?: { scheduling: string; performing: string };
  status: string;
  maxRetries: number;
  baseDelayMs: number;
  maxDelayMs: number;
  /** After the last retry, before everything begins again. */
  pauseMs: number;
  pauseStatus: string;
  /** What the pause is for, in the log. */
  pausePurpose?: string;
  /** After so many cycles that all failed, the logic's memory is what is broken. */
  cyclesBeforeReload?: number;
}

interface RecoveryBoundaryProps {
  rules: RecoveryRules;
  children: ReactNode;
  /** Shown in place of the status. It may offer a retry to whoever is there and doesn't want to wait. */
  fallback?: ReactNode | ((retry: () => void) => ReactNode);
  /** Shows nothing while it recovers. */
  silent?: boolean;
  /** A line under the status: what has failed. */
  detail?: string | undefined;
  /** The last line. */
  footer?: string;
  /** What every line of the log tells besides. */
  context?: object;
  onError?: ((error: Error, info: ErrorInfo) => void) | undefined;
  onRetry?: (() => void) | undefined;
  /** The retries are used up. */
  onExhausted?: (() => void) | undefined;
  /** The pause after them is over. */
  onCycleReset?: () => void;
}

interface State {
  error: Error | null;
  status: string;
}

const describeFailure = (error: Error, componentStack: string): object => ({
  error: error.message,
  stack: error.stack?.slice(0, 300),
  componentStack: componentStack.slice(0, 300),
});

const RETRY_TEXTS = { scheduling: 'Scheduling auto-retry', performing: 'Performing auto-retry' };

const WHOLE: State = { error: null, status: '' };

/** Takes down only what it holds when that can't be drawn, and draws it again by itself, with growing pauses. */
export class RecoveryBoundary extends Component<RecoveryBoundaryProps, State> {
  override state = WHOLE;
  private retries = 0;
  private cycles = 0;
  private readonly sinceRetry = new Stopwatch();
  private timer: ReturnType<typeof setTimeout> | null = null;

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: Error, info: ErrorInfo): void {
    const { rules, context, onError } = this.props;
    const { describe = describeFailure } = rules;
    // The rest of what failed together.
    if (this.timer !== null) return;
    // What could be seen for a while isn't what restarts are for.
    if (!this.sinceRetry.isWithin(rules.pauseMs)) this.cycles = 0;
    rules.log.error(rules.caught, {
      ...describe(error, info.componentStack ?? ''),
      ...context,
      retryCount: this.retries,
      appVersion: appVersion(),
    });
    guardedSync(rules.log.error, 'onError failed', () => onError?.(error, info));
    if (this.retries < rules.maxRetries) this.scheduleAutoRetry();
    else if (rules.maxRetries > 0) this.pause();
  }

  override componentWillUnmount(): void {
    if (this.timer !== null) clearTimeout(this.timer);
  }

  override render(): ReactNode {
    const { children, fallback, silent = false, detail, footer } = this.props;
    const { error, status } = this.state;
    if (!error) return children;
    if (fallback !== undefined) return typeof fallback === 'function' ? fallback(this.retry) : fallback;
    if (silent) return null;
    return <RecoveryStatus status={status || this.retryStatus()} detail={detail} footer={footer} />;
  }

  private readonly retry = () => {
    this.props.rules.log.info('Manual reset requested');
    if (this.timer !== null) clearTimeout(this.timer);
    this.drawAgain(() => undefined);
  };

  private scheduleAutoRetry(): void {
    const { rules, context } = this.props;
    const { log, baseDelayMs: baseMs, maxDelayMs: maxMs, maxRetries, retryTexts = RETRY_TEXTS } = rules;
    this.retries += 1;
    const delayMs = computeBackoffDelay({ attempt: this.retries, baseMs, maxMs });
    log.info(retryTexts.scheduling, { ...context, retryCount: this.retries, maxRetries, delayMs });
    this.setState({ status: this.retryStatus() });
    this.after(delayMs, () => {
      log.info(retryTexts.performing, { ...context, attemptNumber: this.retries });
      guardedSync(log.error, 'onRetry failed', () => this.props.onRetry?.());
    });
  }

  private pause(): void {
    const { rules, context } = this.props;
    const { log, pauseMs, pauseStatus, pausePurpose = 'cycle reset', cyclesBeforeReload = 2 } = rules;
    this.cycles += 1;
    log.warn(`Max retries exhausted - scheduling ${pausePurpose}`, {
      ...context,
      pauseMs,
      cycles: this.cycles,
    });
    this.setState({ status: pauseStatus });
    guardedSync(log.error, 'onForceReconnect failed', () => this.props.onExhausted?.());
    if (this.cycles >= cyclesBeforeReload) {
      safeReload('error_boundary_exhausted', 'ErrorBoundary').catch(() => undefined);
    }
    this.after(pauseMs, () => {
      log.info('Resetting retry cycle');
      this.retries = 0;
      guardedSync(log.error, 'onCycleReset failed', () => this.props.onCycleReset?.());
    });
  }

  private after(ms: number, then: () => void): void {
    this.timer = setTimeout(() => this.drawAgain(then), ms);
  }

  private drawAgain(then: () => void): void {
    this.timer = null;
    this.sinceRetry.start();
    then();
    this.setState(WHOLE);
  }

  private retryStatus(): string {
    const { status, maxRetries } = this.props.rules;
    return `${status} (${this.retries}/${maxRetries})`;
  }
}
