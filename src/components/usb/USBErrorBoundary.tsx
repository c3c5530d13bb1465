/*
 * Catches errors thrown while its children render, shows nothing in their place from then on, and
 * hands the error to its parent.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { describeError } from '../boundaries/ErrorBoundary';

const log = getLogger('usb-feature-wrapper');

interface USBErrorBoundaryProps {
  children: ReactNode;
  onError: (error: Error) => void;
}

/** Without a further attempt, and without looking for an update: the shop's content goes on below. */
export class USBErrorBoundary extends Component<USBErrorBoundaryProps, { hasError: boolean }> {
  override state = { hasError: false };

  static getDerivedStateFromError() {
    return { hasError: true };
  }

  /**
   * React calls this after the switch to the empty state, so logging and onError belong here,
   * while getDerivedStateFromError has to stay without side effects.
   */
  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    log.error('USB feature error caught by boundary', describeError(error, componentStack ?? ''));
    this.props.onError(error);
  }

  override render() {
    return this.state.hasError ? null : this.props.children;
  }
}
