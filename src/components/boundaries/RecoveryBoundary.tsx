import { Component, type ErrorInfo, type ReactNode } from 'react';

import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { guardedSync } from '../../lib/guarded';
import { Stopwatch } from '../../lib/Stopwatch';
import { device } from '../../platform';
import type { getLogger } from '../../services/logging/getLogger';
import { safeReload } from '../../services/safeReload';
import { RecoveryStatus } from './RecoveryStatus';

/** What differs from one kind of boundary to the other. */
export interface RecoveryRules {
  log: ReturnType<typeof getLogger>;
  caught: string;
  status: string;
  maxRetries: number;
  baseDelayMs: number;
  maxDelayMs: number;
  /** After the last retry, before everything begins again. */
  pauseMs: number;
  pauseStatus: string;
  /** After so many cycles that all failed, the logic's memory is what is broken. */
  cyclesBeforeReload?: number;
}

interface RecoveryBoundaryProps {
  rules: RecoveryRules;
  children: ReactNode;
  /** Shown in place of the status. */
  fallback?: ReactNode;
  /** Shows nothing while it recovers. */
  silent?: boolean;
  /** A line under the status. */
  detail?: string;
  onError?: ((error: Error, info: ErrorInfo) => void) | undefined;
  onRetry?: (() => void) | undefined;
  /** The retries are used up. */
  onExhausted?: (() => void) | undefined;
}

interface State {
  error: Error | null;
  status: string;
}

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
    const { rules, onError } = this.props;
    // The rest of what failed together.
    if (this.timer !== null) return;
    // What could be seen for a while isn't what restarts are for.
    if (!this.sinceRetry.isWithin(rules.pauseMs)) this.cycles = 0;
    rules.log.error(rules.caught, {
      errorName: error.name,
      errorMessage: error.message,
      errorStack: error.stack?.slice(0, 500),
      componentStack: info.componentStack?.slice(0, 500),
      retryCount: this.retries,
      appVersion: device.build.logicVersion,
    });
    guardedSync(rules.log.error, 'onError failed', () => onError?.(error, info));
    if (this.retries < rules.maxRetries) this.scheduleRetry();
    else if (rules.maxRetries > 0) this.pause();
  }

  override componentWillUnmount(): void {
    if (this.timer !== null) clearTimeout(this.timer);
  }

  override render(): ReactNode {
    const { children, fallback, silent = false, detail } = this.props;
    const { error, status } = this.state;
    if (!error) return children;
    if (fallback !== undefined) return fallback;
    return silent ? null : <RecoveryStatus status={status || this.retryStatus()} detail={detail} />;
  }

  private scheduleRetry(): void {
    const { log, baseDelayMs: baseMs, maxDelayMs: maxMs, maxRetries } = this.props.rules;
    this.retries += 1;
    const delayMs = computeBackoffDelay({ attempt: this.retries, baseMs, maxMs });
    log.info('Scheduling auto-retry', { attempt: this.retries, maxRetries, delayMs });
    this.setState({ status: this.retryStatus() });
    this.after(delayMs, () => {
      log.info('Performing auto-retry', { attemptNumber: this.retries });
      guardedSync(log.error, 'onRetry failed', this.props.onRetry ?? (() => undefined));
    });
  }

  private pause(): void {
    const { log, pauseMs, pauseStatus, cyclesBeforeReload = 2 } = this.props.rules;
    this.cycles += 1;
    log.warn('Max retries exhausted - scheduling cycle reset', { pauseMs, cycles: this.cycles });
    this.setState({ status: pauseStatus });
    guardedSync(log.error, 'onForceReconnect failed', this.props.onExhausted ?? (() => undefined));
    if (this.cycles >= cyclesBeforeReload) {
      safeReload('error_boundary_exhausted', 'ErrorBoundary').catch(() => undefined);
    }
    this.after(pauseMs, () => {
      log.info('Resetting retry cycle');
      this.retries = 0;
    });
  }

  private after(ms: number, then: () => void): void {
    this.timer = setTimeout(() => {
      this.timer = null;
      this.sinceRetry.start();
      then();
      this.setState(WHOLE);
    }, ms);
  }

  private retryStatus(): string {
    const { status, maxRetries } = this.props.rules;
    return `${status} (${this.retries}/${maxRetries})`;
  }
}
