// The clock that every screen follows.

import { dateTime, integer, object, text, withDefault } from '../json';

export const ServerTimeResponseSchema = object(() => ({
  serverTimeUtc: dateTime(),
  /** milliseconds since 1970 */
  timestamp: integer(),
  timezone: withDefault(text(), 'UTC'),
}));
