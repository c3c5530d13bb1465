/** The playback engine's "now": schedules are made on the server, and the clocks of televisions are often wrong. */
import * as v from 'valibot';

import { ServerTimeResponseSchema } from '../contracts/playerSchemas';
import { errorText } from '../lib/errorText';
import { guarded } from '../lib/guarded';
import { Listeners } from '../lib/Listeners';
import { schemaIssuesText } from '../lib/schemaIssues';
import { SingleFlight } from '../lib/SingleFlight';
import { uptimeMs } from '../lib/Stopwatch';
import { device, type KeyValueStore } from '../platform';
import { httpService, type HttpService } from './http/httpService';
import { getLogger } from './logging/getLogger';

const log = getLogger('settings-store');
const apiLog = getLogger('settings');

const REQUEST_LIMIT_MS = 10_000;
const CACHE_DURATION_MS = 180_000;
const CLOCK_DRIFT_THRESHOLD_MS = 30_000;
/** Whoever judges schedules looks again after a jump like this. */
const NOTICEABLE_JUMP_MS = 60_000;
const LAST_SERVER_TIME_KEY = '@quenvaris:last_server_time';
/** The stored instant is only the lower bound of the next start's clock: flash wears out. */
const SAVE_SPACING_MS = 3_600_000;

export type ServerTime = v.InferOutput<typeof serverTimeSchema>;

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
    v.check(({ timezone }) => timezone !== '', 'timezone must be a non-empty string'),
    ['timezone'],
  ),
);

export class SettingsApi {
  constructor(private readonly http: Pick<HttpService, 'request'> = httpService) {}

  async getServerTime(): Promise<ServerTime> {
    try {
      const answer = await this.http.request('/api/server/time', {
        isAnonymous: true,
        timeoutMs: REQUEST_LIMIT_MS,
      });
      const checked = v.safeParse(serverTimeSchema, answer);
      if (!checked.success) {
        throw new Error(`Invalid server time response: ${schemaIssuesText(checked.issues)}`);
      }
      apiLog.info('Server time fetched successfully', { timestamp: checked.output.timestamp });
      return checked.output;
    } catch (error) {
      apiLog.error('Failed to fetch server time', { error: errorText(error) });
      throw error;
    }
  }
}

export const settingsApi = new SettingsApi();

/** The server's time, and when it was that on both of the device's clocks. */
interface Sample extends ServerTime {
  uptime: number;
  date: number;
}

export class ServerClock {
  private sample: Sample | null = null;
  /** By the last that is known of the server, the device has started no earlier than this. */
  private earliestStart = -Infinity;
  private savedAt = -Infinity;
  private readonly flight = new SingleFlight<void>();
  private readonly jumps = new Listeners<[]>((error) =>
    log.error('Falha ao reagir à mudança de horário', { error: errorText(error) }),
  );

  constructor(
    private readonly api: Pick<SettingsApi, 'getServerTime'> = settingsApi,
    private readonly storage: KeyValueStore = device.storage,
  ) {
    void guarded(log.warn, 'Falha ao ler último horário do servidor', async () => {
      const before = this.now();
      const stored = Number(await storage.get(LAST_SERVER_TIME_KEY));
      if (stored > 0) this.earliestStart = Math.max(this.earliestStart, stored - uptimeMs());
      this.tellJump(before);
    });
  }

  get current(): ServerTime | null {
    return this.sample;
  }

  /** Never waits. A date that was set meanwhile changes nothing once the server has been asked. */
  readonly now = (): number => {
    const date = Date.now();
    const { sample } = this;
    // A television wakes in 1970 until the network corrects it, and then no campaign would have begun.
    if (!sample) return Math.max(date, this.earliestStart + uptimeMs());
    // Too little after a sleep, in which the uptime stands still.
    const byUptime = sample.timestamp + uptimeMs() - sample.uptime;
    // Too much when the date was corrected by years: then it is right by itself.
    const byDate = sample.timestamp + date - sample.date;
    const isDateBehind = date < byUptime - NOTICEABLE_JUMP_MS;
    return Math.max(byUptime, isDateBehind ? byDate : Math.min(byDate, date));
  };

  /** Asks when the last answer is missing or old; doesn't wait. */
  readonly ensureSync = (): void => {
    if (!this.isFresh()) void guarded(log.warn, 'Falha ao buscar horário do servidor', this.fetch);
  };

  /** Rejects when the server couldn't be asked. */
  readonly fetch = (): Promise<void> => {
    if (this.isFresh()) {
      log.debug('Server time cache hit');
      return Promise.resolve();
    }
    return this.flight.run(() => this.take());
  };

  /** After every answer that moves "now" by a minute or more. */
  onJump(listener: () => void): () => void {
    return this.jumps.add(listener);
  }

  forget(): void {
    this.sample = null;
    this.flight.forget();
  }

  private isFresh(): boolean {
    if (!this.sample) return false;
    const age = uptimeMs() - this.sample.uptime;
    const drift = Date.now() - this.sample.date - age;
    return age < CACHE_DURATION_MS && Math.abs(drift) < NOTICEABLE_JUMP_MS;
  }

  private async take(): Promise<void> {
    log.info('Fetching server time');
    const answer = await this.api.getServerTime();
    const before = this.now();
    this.sample = { ...answer, uptime: uptimeMs(), date: Date.now() };
    const { timestamp } = answer;
    const drift = Math.abs(timestamp - Date.now());
    if (drift >= CLOCK_DRIFT_THRESHOLD_MS) {
      log.warn('Clock drift detected', { driftMs: drift, thresholdMs: CLOCK_DRIFT_THRESHOLD_MS, timestamp });
    }
    log.info('Server time synced successfully', { timestamp });
    this.earliestStart = timestamp - uptimeMs();
    this.tellJump(before);
    if (uptimeMs() - this.savedAt < SAVE_SPACING_MS) return;
    this.savedAt = uptimeMs();
    await guarded(log.warn, 'Falha ao guardar horário do servidor', () =>
      this.storage.set(LAST_SERVER_TIME_KEY, String(timestamp)),
    );
  }

  private tellJump(before: number): void {
    if (Math.abs(this.now() - before) >= NOTICEABLE_JUMP_MS) this.jumps.tell();
  }
}

export const serverClock = new ServerClock();

export const { now: getCurrentTime, ensureSync: ensureServerTimeSync } = serverClock;
