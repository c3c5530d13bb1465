import { errorText } from '../lib/errorText';
import { guardedSync } from '../lib/guarded';
import { Stopwatch } from '../lib/Stopwatch';
import { device, type GlobalErrors } from '../platform';
import { getLogger } from './logging/getLogger';
import { resilienceSupervisor, type UnhealthySignal } from './resilience/ResilienceSupervisor';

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

  constructor(
    private readonly errors: GlobalErrors = device.globalErrors,
    private readonly report: (signal: UnhealthySignal) => unknown = resilienceSupervisor.reportUnhealthy,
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
        if (isFatal) this.tell('uncaught_error', error, true);
      });
      previous();
    });
    this.errors.onUnhandledRejection((reason) => {
      log.error('Unhandled promise rejection (global)', { message: errorText(reason) });
      this.tell('unhandled_rejection', reason, false);
    });
    log.info('Global error handler instalado');
  };

  private tell(kind: string, failure: unknown, fatal: boolean): void {
    const detail = signatureOf(failure);
    if (detail === this.lastSignature && this.sinceReport.isWithin(REPEAT_MS)) return;
    this.lastSignature = detail;
    this.sinceReport.start();
    void this.report({ kind, detail, fatal });
  }
}

export const { install: installGlobalErrorHandler } = new GlobalErrorHandler();
