/** Named operational events, found again in the log by their name. */
import { getLogger } from './logging/getLogger';
import type { LogLevel } from './logging/logPolicy';

export function logCustomEvent(
  eventType: string,
  fields: Readonly<Record<string, unknown>> = {},
  level: LogLevel = 'info',
): void {
  getLogger('event')[level](eventType, { eventType, ...fields });
}

/** @public For whoever prepares each service for a restart by its name. */
export const observabilityLogger = {
  /** Nothing is kept here that a restart of the logic could find. */
  prepareForOTAReload(): void {},
};
