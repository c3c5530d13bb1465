/** The one path of every log line: to the log buffer, and to the console that Android keeps as its system log. */
import { errorText } from '../../lib/errorText';
import { LogBufferService } from '../logBuffer';
import { getLogContext } from './logContext';
import { shouldProcess, type LogLevel } from './logPolicy';
import { safeSerialize, summarizeData } from './logText';
import { LogThrottle, type ThrottleFlush } from './LogThrottle';
import { sanitizeData } from './sanitizeData';
import { withoutSecrets } from './withoutSecrets';

const KEY_SEPARATOR = '\u0000';
const CUT_MARK = ' …[truncated]';

export class AndroidLogger {
  /** Android cuts longer lines of its system log. */
  static readonly MAX_LOG_LENGTH = 3000;

  private static readonly throttle = new LogThrottle();

  static writeLog(level: LogLevel, tag: string, message: string, data?: unknown): void {
    if (!shouldProcess(level)) return;
    if (level === 'debug' || level === 'info') {
      const { emit, flushes } = this.throttle.record(tag + KEY_SEPARATOR + message);
      this.emitThrottleFlushes(flushes);
      if (!emit) return;
    }
    this.emit(level, tag, message, data);
  }

  private static emitThrottleFlushes(flushes: readonly ThrottleFlush[]): void {
    for (const { key, suppressed, windowMs } of flushes) {
      const end = key.indexOf(KEY_SEPARATOR);
      const seconds = Math.max(1, Math.round(windowMs / 1000));
      const message = `${key.slice(end + 1)} (×${suppressed + 1} em ${seconds}s)`;
      this.emit('info', key.slice(0, end), message);
    }
  }

  private static emit(level: LogLevel, tag: string, text: string, data?: unknown): void {
    const message = withoutSecrets(text);
    const context = data ? maskedContext(data) : undefined;
    try {
      LogBufferService.getInstance().addLog({
        timestamp: new Date().toISOString(),
        level,
        tag,
        message,
        data: stamped(context),
      });
    } catch {
      // The console still gets the line.
    }
    const prefix = `[QUENVARIS] [${level.toUpperCase()}] [${tag}] ${message}`;
    if (context === undefined) print(level, prefix);
    else this.logWithData(level, prefix, context);
  }

  private static logWithData(level: LogLevel, prefix: string, context: unknown): void {
    let line = `${prefix} ${safeSerialize(context)}`;
    if (line.length > this.MAX_LOG_LENGTH) {
      const budget = this.MAX_LOG_LENGTH - prefix.length - 1;
      line = `${prefix} ${summarizeData(context, budget)}`.replace(/[\r\n]/g, ' ');
    }
    print(level, line.length > this.MAX_LOG_LENGTH ? line.slice(0, 2985) + CUT_MARK : line);
  }
}

function maskedContext(data: unknown): unknown {
  try {
    return sanitizeData(data);
  } catch (error) {
    // A field that can't even be read.
    return { _serializationError: errorText(error) };
  }
}

function stamped(context: unknown): Record<string, unknown> {
  const { bootId, sessionId } = getLogContext();
  const marks = { _boot: bootId, _session: sessionId };
  if (context === undefined) return marks;
  if (typeof context === 'object' && !Array.isArray(context)) return { ...context, ...marks };
  return { value: context, ...marks };
}

function print(level: LogLevel, line: string): void {
  if (level === 'error') console.error(line);
  else if (level === 'warn') console.warn(line);
  else console.log(line);
}
