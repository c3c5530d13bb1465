/**
 * A bounded time in which a technician works on the screen: the shell takes commands, the kiosk stands down. It ends
 * by itself, whatever happens, and survives a reload of the logic.
 */
import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import { Listeners } from '../../lib/Listeners';
import { uptimeMs } from '../../lib/Stopwatch';
import { device, type KeyValueStore, type SteadyTimers } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { StoredFact, textUnder } from '../persistence/StoredFact';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import {
  DEFAULT_MAINTENANCE_WINDOW_MS,
  MAX_MAINTENANCE_WINDOW_MS,
  MaintenancePersistedSchema,
  type MaintenancePersisted,
  type MaintenanceSource,
} from './maintenanceSchemas';

export * from './maintenanceSchemas';

const log = getLogger('maintenance-mode');

/** How soon a date that somebody sets is noticed, and by how much it must differ to have been set. */
const DATE_CHECK_MS = 1_000;

export interface MaintenanceState {
  active: boolean;
  /** Milliseconds since the epoch, 0 without a window. */
  until: number;
  reason: string | null;
  source: MaintenanceSource | null;
}

interface EnterOptions {
  durationMs?: number;
  reason?: string;
  source?: MaintenanceSource;
}

const CLOSED = { until: 0, reason: null, source: null };

export class MaintenanceMode {
  /** In uptime: a technician may be there to set the date. */
  private endsAt = -Infinity;
  /** What people and the next start see of it; its `until` follows the date. */
  private window: Omit<MaintenanceState, 'active'> = CLOSED;
  private stopWatching: () => void = () => undefined;
  private snapshot: MaintenanceState = { active: false, ...CLOSED };
  private readonly observers = new Listeners<[MaintenanceState]>((error) =>
    log.error('Observer de manutenção lançou — isolado', { error: errorText(error) }),
  );

  private readonly stored: StoredFact<MaintenancePersisted>;
  /** The disk may tell of a window later than the server tells of its end. */
  private isHydrating = false;

  constructor(
    storage: KeyValueStore = device.storage,
    private readonly timers: SteadyTimers = device.timers,
  ) {
    this.stored = new StoredFact(textUnder(ACCOUNT_KEYS.MAINTENANCE_MODE, storage), {
      parse: (text) => safeJsonParse(text, null, MaintenancePersistedSchema),
      onUnread: (context) => log.warn('hydrateMaintenanceMode falhou (ignorado)', context),
      onUnwritten: (context) => log.warn('persist de manutenção falhou (ignorado)', context),
    });
  }

  /** Opens, lengthens or relabels the window; its end only ever moves later. */
  readonly enter = ({ durationMs = DEFAULT_MAINTENANCE_WINDOW_MS, ...label }: EnterOptions = {}): void => {
    const duration = Math.min(Math.max(durationMs, 0), MAX_MAINTENANCE_WINDOW_MS);
    const { until, ...before } = this.window;
    const extended = duration > this.remainingMs() || until === 0;
    const reason = label.reason ?? before.reason ?? 'unspecified';
    const source = label.source ?? before.source ?? 'manual';
    const metadataChanged = reason !== before.reason || source !== before.source;
    if (!extended && !metadataChanged) {
      log.debug('enterMaintenanceMode no-op (janela já maior, sem mudança)', {
        requestedDurationMs: duration,
      });
      return;
    }
    const wasActive = this.isActive();
    if (extended) this.endsAt = uptimeMs() + duration;
    this.window = { until: extended ? Date.now() + duration : until, reason, source };
    log.info('Modo manutenção (re)aberto', {
      durationMs: duration,
      untilTimestamp: this.window.until,
      reason,
      source,
      wasActive,
      extended,
      metadataChanged,
    });
    this.changed();
  };

  readonly exit = (reason = 'manual_exit'): void => {
    if (this.window.until === 0 && !this.isHydrating) return;
    log.info('Modo manutenção encerrado explicitamente', { reason, previousSource: this.window.source });
    this.close();
  };

  readonly isActive = (): boolean => this.remainingMs() > 0;

  readonly remainingMs = (): number => Math.max(this.endsAt - uptimeMs(), 0);

  /** The same record for as long as nothing in it changes: screens compare it by identity. */
  readonly state = (): MaintenanceState => {
    const { snapshot, window } = this;
    const active = this.isActive();
    const isSame =
      snapshot.active === active &&
      snapshot.until === window.until &&
      snapshot.reason === window.reason &&
      snapshot.source === window.source;
    if (!isSame) this.snapshot = { active, ...window };
    return this.snapshot;
  };

  /** Calls back at once and after every change. */
  readonly subscribe = (observer: (state: MaintenanceState) => void): (() => void) => {
    const leave = this.observers.add(observer);
    guardedSync(log.error, 'Observer inicial de manutenção lançou — isolado', () => observer(this.state()));
    return leave;
  };

  readonly subscribeToChange = (listener: () => void): (() => void) => this.observers.add(() => listener());

  /** Takes up a window that was open when the logic was reloaded. Completes when the disk answers. Never rejects. */
  readonly hydrate = async (): Promise<void> => {
    this.isHydrating = true;
    const stored = await this.stored.read();
    this.isHydrating = false;
    // One that was opened meanwhile is what is stored by now.
    if (!stored || this.window.until !== 0) return;
    const remainingMs = stored.until - Date.now();
    // Longer than any window: the date was set back while nobody watched, and the shell would stay open.
    if (remainingMs <= 0 || remainingMs > MAX_MAINTENANCE_WINDOW_MS) {
      await this.stored.set(null);
      return;
    }
    this.endsAt = uptimeMs() + remainingMs;
    this.window = {
      until: stored.until,
      reason: stored.reason ?? 'restored_after_reload',
      source: stored.source ?? 'manual',
    };
    log.info('Manutenção restaurada após reload', { remainingMs, source: this.window.source });
    this.watch();
    this.observers.tell(this.state());
  };

  private close(): void {
    this.endsAt = -Infinity;
    this.window = CLOSED;
    this.changed();
  }

  private changed(): void {
    this.watch();
    void this.stored.set(this.isActive() ? this.window : null);
    this.observers.tell(this.state());
  }

  private watch(): void {
    this.stopWatching();
    if (!this.isActive()) return;
    this.stopWatching = this.timers.after(Math.min(this.remainingMs(), DATE_CHECK_MS), () => this.look());
  }

  private look(): void {
    const until = Math.round(Date.now() + this.remainingMs());
    if (!this.isActive()) {
      log.info('Janela de manutenção expirou — kiosk re-trancando', {
        reason: this.window.reason,
        source: this.window.source,
      });
      this.close();
    } else if (Math.abs(until - this.window.until) > DATE_CHECK_MS) {
      this.window = { ...this.window, until };
      this.changed();
    } else this.watch();
  }
}

const maintenanceMode = new MaintenanceMode();

export const {
  enter: enterMaintenanceMode,
  exit: exitMaintenanceMode,
  isActive: isMaintenanceModeActive,
  remainingMs: getMaintenanceRemainingMs,
  state: getMaintenanceState,
  subscribe: subscribeMaintenance,
  subscribeToChange: subscribeMaintenanceChange,
  hydrate: hydrateMaintenanceMode,
} = maintenanceMode;
