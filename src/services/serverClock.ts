/** The playback engine's "now": schedules are made on the server, and the clocks of televisions are often wrong. */
import { computeBackoffDelay } from '../lib/computeBackoffDelay';
import { errorText } from '../lib/errorText';
import { guarded } from '../lib/guarded';
import { Listeners } from '../lib/Listeners';
import { SingleFlight } from '../lib/SingleFlight';
import { Stopwatch, uptimeMs } from '../lib/Stopwatch';
import { device, type KeyValueStore } from '../platform';
import { getLogger } from './logging/getLogger';
import { ACCOUNT_KEYS, DEVICE_KEYS } from './persistence/storedKeys';
import { type SettingsApi, settingsApi } from './serverClock/settingsApi';

const log = getLogger('settings-store');

const CACHE_DURATION_MS = 180_000;
const RETRY = { baseMs: 30_000, maxMs: 1_800_000 };
const CLOCK_DRIFT_THRESHOLD_MS = 30_000;
/** Whoever judges schedules looks again after a jump like this. */
const NOTICEABLE_JUMP_MS = 60_000;
const LAST_SERVER_TIME_KEY = ACCOUNT_KEYS.LAST_SERVER_TIME;
const OFFSET_KEY = DEVICE_KEYS.CLOCK_OFFSET;
/** The stored instant is only the lower bound of the next start's clock: flash wears out. */
const SAVE_SPACING_MS = 3_600_000;
/** Less is a slow answer. */
const NEW_OFFSET_MS = 10_000;
/** A date that is further behind is no wrong zone or a slow clock: it has never been set. */
const NEVER_SET_MS = 86_400_000;

/** The server's time, and when it was that on both of the device's clocks. */
interface Sample {
  timestamp: number;
  uptime: number;
  date: number;
}

/** How the last attempt to ask the server went, for who watches the clock. */
export interface ServerTimeStatus {
  serverTime: ServerTimeState | null;
  isLoading: boolean;
  error: string | null;
  /** The television's own clock is wrong. */
  driftWarning?: boolean;
}

/** The server's answer, and the television's date when it came. */
export interface ServerTimeState {
  serverTimeUtc: string;
  timestamp: number;
  timezone: string;
  lastSync: number;
}

const NOT_ASKED: ServerTimeStatus = { serverTime: null, isLoading: false, error: null, driftWarning: false };

export class ServerClock {
  /** The newest; replaced at each change. */
  status = NOT_ASKED;
  private sample: Sample | null = null;
  /** By the last that is known of the server, the device has started no earlier than this. */
  private earliestStart = -Infinity;
  /** By how much the server's time was ahead of the device's date when it was last heard of. */
  private offsetMs = 0;
  /** Completes when the clock knows what the run before has left. Never rejects. */
  readonly loaded: Promise<void>;
  private readonly sinceSave = new Stopwatch();
  private failures = 0;
  private readonly sinceAttempt = new Stopwatch();
  private readonly flight = new SingleFlight<void>();
  private readonly jumps = new Listeners<[]>((error) =>
    log.error('Falha ao reagir à mudança de horário', { error: errorText(error) }),
  );
  private readonly watchers = new Listeners<[status: ServerTimeStatus]>();

  constructor(
    private readonly api: Pick<SettingsApi, 'getServerTime'> = settingsApi,
    private readonly storage: KeyValueStore = device.storage,
  ) {
    this.loaded = guarded(log.warn, 'Falha ao ler último horário do servidor', async () => {
      const before = this.now();
      const stored = await storage.getMany([LAST_SERVER_TIME_KEY, OFFSET_KEY]);
      const last = Number(stored.get(LAST_SERVER_TIME_KEY));
      if (last > 0) this.earliestStart = Math.max(this.earliestStart, last - uptimeMs());
      const offsetMs = Number.parseInt(stored.get(OFFSET_KEY) ?? '', 10);
      if (!this.sample && Number.isFinite(offsetMs)) this.offsetMs = offsetMs;
      this.tellJump(before);
    });
  }

  /** Never waits. A date that was set meanwhile changes nothing once the server has been asked. */
  readonly now = (): number => {
    const date = Date.now();
    const { sample } = this;
    if (!sample) return this.guess(date);
    // Too little after a sleep, in which the uptime stands still.
    const byUptime = sample.timestamp + uptimeMs() - sample.uptime;
    // Too much when the date was corrected by years: then it is right by itself.
    const byDate = sample.timestamp + date - sample.date;
    const isDateBehind = date < byUptime - NOTICEABLE_JUMP_MS;
    return Math.max(byUptime, isDateBehind ? byDate : Math.min(byDate, date));
  };

  /** Asks when the last answer is missing or old, in an outage ever more seldom; doesn't wait. */
  readonly ensureSync = (): void => {
    const isPausing = this.sinceAttempt.isWithin(computeBackoffDelay({ attempt: this.failures, ...RETRY }));
    if (!isPausing && !this.isFresh()) void this.fetchServerTime();
  };

  /** Never rejects: without an answer the time goes on as it was. */
  readonly fetchServerTime = async (): Promise<void> => {
    if (this.isFresh()) {
      log.debug('Server time cache hit');
      return;
    }
    await this.flight.run(async () => {
      // Taken back by an answer.
      this.failures += 1;
      this.sinceAttempt.start();
      this.tellStatus({ isLoading: true, error: null });
      try {
        await this.take();
      } catch (error) {
        const text = errorText(error);
        log.error('Failed to fetch server time', { error: text });
        this.tellStatus({ isLoading: false, error: text || 'Erro ao buscar horário do servidor' });
      }
    });
  };

  /** Back to the television's date, until the next answer. */
  readonly reset = (): void => {
    log.info('Resetting settings store');
    this.sample = null;
    this.flight.forget();
    this.tellStatus(NOT_ASKED);
  };

  onStatus(listener: (status: ServerTimeStatus) => void): () => void {
    return this.watchers.add(listener);
  }

  /** After every answer that moves "now" by a minute or more. */
  onJump(listener: () => void): () => void {
    return this.jumps.add(listener);
  }

  /** Until the server answers, the date is as wrong as it was, unless it has been set since. */
  private guess(date: number): number {
    // A television wakes in 1970 until the network corrects it, and then no campaign would have begun.
    const earliest = this.earliestStart + uptimeMs();
    const corrected = date + this.offsetMs;
    const isSetSince = corrected < earliest || (date >= earliest && this.offsetMs > NEVER_SET_MS);
    return Math.max(isSetSince ? date : corrected, earliest);
  }

  private isFresh(): boolean {
    if (!this.sample) return false;
    const age = uptimeMs() - this.sample.uptime;
    const drift = Date.now() - this.sample.date - age;
    return age < CACHE_DURATION_MS && Math.abs(drift) < NOTICEABLE_JUMP_MS;
  }

  private async take(): Promise<void> {
    log.info('Fetching server time');
    const askedAt = uptimeMs();
    const { timestamp, serverTimeUtc, timezone } = await this.api.getServerTime();
    const uptime = uptimeMs();
    this.failures = 0;
    this.sinceAttempt.reset();
    const before = this.now();
    // A slow answer says no more than that it was made at some time on its way: one that fits is known better already.
    const isConfirmed = before >= timestamp && before <= timestamp + uptime - askedAt;
    const serverNow = isConfirmed ? before : computeOffset(timestamp, askedAt, uptime) + uptime;
    const localTime = Date.now();
    this.sample = { timestamp: serverNow, uptime, date: localTime };
    const driftMs = Math.abs(timestamp - localTime);
    const driftWarning = driftMs >= CLOCK_DRIFT_THRESHOLD_MS;
    if (driftWarning) {
      log.warn('Clock drift detected', {
        driftMs,
        driftSeconds: Math.round(driftMs / 1000),
        thresholdMs: CLOCK_DRIFT_THRESHOLD_MS,
        localTime,
        serverTime: timestamp,
      });
    }
    const serverTime = { serverTimeUtc, timestamp, timezone, lastSync: localTime };
    this.tellStatus({ serverTime, isLoading: false, error: null, driftWarning });
    log.info('Server time synced successfully', { timestamp, serverTimeUtc, driftWarning });
    this.earliestStart = timestamp - uptimeMs();
    this.tellJump(before);
    const offsetMs = Math.round(serverNow - localTime);
    const isNewOffset = Math.abs(offsetMs - this.offsetMs) >= NEW_OFFSET_MS;
    if (!isNewOffset && this.sinceSave.isWithin(SAVE_SPACING_MS)) return;
    this.offsetMs = offsetMs;
    this.sinceSave.start();
    await guarded(log.warn, 'Falha ao guardar horário do servidor', () =>
      this.storage.setMany(
        new Map([
          [LAST_SERVER_TIME_KEY, String(timestamp)],
          [OFFSET_KEY, String(offsetMs)],
        ]),
      ),
    );
  }

  private tellStatus(change: Partial<ServerTimeStatus>): void {
    this.status = { ...this.status, ...change };
    this.watchers.tell(this.status);
  }

  private tellJump(before: number): void {
    if (Math.abs(this.now() - before) >= NOTICEABLE_JUMP_MS) this.jumps.tell();
  }
}

/** What the server's time is ahead of the clock on which the request was timed: the answer was made halfway. */
export function computeOffset(serverTime: number, before: number, after: number): number {
  return Math.round(serverTime + (after - before) / 2 - after);
}

export const serverClock = new ServerClock();

export const { now: getCurrentTime, ensureSync: ensureServerTimeSync } = serverClock;
