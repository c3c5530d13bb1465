import { AndroidLogger } from './AndroidLogger';
import type { LogLevel } from './logPolicy';

type WriteLine = (message: string, context?: unknown) => void;

/** Its operations need no `this`, so they can be handed on by themselves. */
export type TaggedLogger = Readonly<Record<LogLevel, WriteLine>>;

const loggers = new Map<string, TaggedLogger>();

/** The logger of that name; names are in kebab-case. */
export function getLogger(name: string): TaggedLogger {
  let logger = loggers.get(name);
  if (!logger) {
    const tag = name.toUpperCase();
    const writer =
      (level: LogLevel): WriteLine =>
      (message, context) =>
        AndroidLogger.writeLog(level, tag, message, context);
    logger = { debug: writer('debug'), info: writer('info'), warn: writer('warn'), error: writer('error') };
    loggers.set(name, logger);
  }
  return logger;
}
