import { errorText } from '../lib/errorText';
import { guardedSync } from '../lib/guarded';
import { Stopwatch } from '../lib/Stopwatch';
import { device, type GlobalErrors } from '../platform';
import { getLogger } from './logging/getLogger';
import { appLifecycle, type AppLifecycleManager } from './supervision/appLifecycle';
import { resilienceSupervisor, type UnhealthySignal } from './supervision/ResilienceSupervisor';

const log = getLogger('global-error');

const REPEAT_MS = 5_000;
const LONGEST_SIGNATURE = 200;

export function signatureOf(failure: unknown): string {
  const text = failure instanceof Error ? `${failure.name}:${failure.message}` : String(failure);
  return text.slice(0, LONGEST_SIGNATURE);
}

/** Has the supervisor hear of what nobody has caught, once for each failure. */
export class GlobalErrorHandler {
  private isInstalled = false;
  private lastSignature = '';
  private readonly sinceReport = new Stopwatch();
  private stopWaiting = (): void => undefined;

  constructor(
    private readonly errors: GlobalErrors = device.globalErrors,
    private readonly report: (signal: UnhealthySignal) => unknown = resilienceSupervisor.reportUnhealthy,
    private readonly lifecycle: AppLifecycleManager = appLifecycle,
  ) {}

  readonly install = (): void => {
    if (this.isInstalled) return;
    this.isInstalled = true;
    this.errors.handleUncaught((error, isFatal, previous) => {
      guardedSync(log.debug, 'Falha no handler global', () => {
        const stack = error instanceof Error ? error.stack?.slice(0, 500) : undefined;
        log.error('Erro não capturado chegou ao handler global', {
          message: errorText(error),
          isFatal,
          stack,
        });
        if (isFatal && this.shouldReport(error)) {
          this.reportInFront({ kind: 'uncaught_error', detail: signatureOf(error), fatal: true });
        }
      });
      // What isn't told of a fatal error lets the logic live, and the supervisor restart it.
      guardedSync(log.debug, 'Handler anterior falhou', () => previous(false));
    });
    log.info('Global error handler instalado');
    this.errors.onUnhandledRejection((reason) => {
      log.error('Unhandled promise rejection (global)', { message: errorText(reason) });
      if (!this.shouldReport(reason)) return;
      void this.report({ kind: 'unhandled_rejection', detail: signatureOf(reason), fatal: false });
    });
    log.info('Unhandled rejection handler instalado');
  };

  /** Nothing is restarted behind something else: what breaks there is reported at the return, the newest for all. */
  private reportInFront(signal: UnhealthySignal): void {
    this.stopWaiting();
    if (this.lifecycle.isForeground()) return void this.report(signal);
    this.stopWaiting = this.lifecycle.subscribe(({ phase }) => {
      if (phase === 'foreground') this.reportInFront(signal);
    });
  }

  /** No for what was reported just now. */
  private shouldReport(failure: unknown): boolean {
    const signature = signatureOf(failure);
    if (signature === this.lastSignature && this.sinceReport.isWithin(REPEAT_MS)) return false;
    this.lastSignature = signature;
    this.sinceReport.start();
    return true;
  }
}

export const { install: installGlobalErrorHandler } = new GlobalErrorHandler();
