import * as v from 'valibot';

import { ServerTimeResponseSchema } from '../../contracts/playerSchemas';
import { errorText } from '../../lib/errorText';
import { schemaIssuesText } from '../../lib/schemaIssues';
import { httpService, type HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';

const log = getLogger('settings');

const REQUEST_LIMIT_MS = 10_000;
/** The answer tells the time twice. */
const LARGEST_DIFFERENCE_MS = 60_000;

const serverTimeSchema = v.pipe(
  ServerTimeResponseSchema,
  v.forward(
    v.check(
      ({ serverTimeUtc }) => /^\d{4}-\d{2}-\d{2}T/.test(serverTimeUtc),
      'serverTimeUtc must be a valid ISO datetime string',
    ),
    ['serverTimeUtc'],
  ),
  v.forward(
    v.check(
      ({ timestamp }) => timestamp > 1_000_000_000_000,
      'timestamp must be a valid Unix timestamp in milliseconds (> 1000000000000)',
    ),
    ['timestamp'],
  ),
  v.forward(
    // In a wrong unit, it would end every campaign. A text that the device can't read proves nothing.
    v.check(
      ({ serverTimeUtc, timestamp }) =>
        !(Math.abs(Date.parse(serverTimeUtc) - timestamp) > LARGEST_DIFFERENCE_MS),
      'timestamp must be the same time as serverTimeUtc',
    ),
    ['timestamp'],
  ),
  v.forward(
    v.check(({ timezone }) => timezone !== '', 'timezone must be a non-empty string'),
    ['timezone'],
  ),
);

/** Asks the server what time it is. */
export class SettingsApi {
  constructor(private readonly http: Pick<HttpService, 'request'> = httpService) {}

  async getServerTime(): Promise<v.InferOutput<typeof serverTimeSchema>> {
    try {
      const answer = await this.http.request('/api/server/time', {
        isAnonymous: true,
        timeoutMs: REQUEST_LIMIT_MS,
      });
      const checked = v.safeParse(serverTimeSchema, answer);
      if (!checked.success) {
        const issues = schemaIssuesText(checked.issues);
        log.error('Invalid server time response structure', { answer, issues });
        throw new Error(`Invalid server time response: ${issues}`);
      }
      log.info('Server time fetched successfully', { timestamp: checked.output.timestamp });
      return checked.output;
    } catch (error) {
      const text = errorText(error);
      if (/request aborted/i.test(text)) {
        log.error('Server time request timeout', { timeoutMs: REQUEST_LIMIT_MS });
        throw new Error('Server time request timeout', { cause: error });
      }
      log.error('Failed to fetch server time', { error: text });
      throw error;
    }
  }
}

export const settingsApi = new SettingsApi();
