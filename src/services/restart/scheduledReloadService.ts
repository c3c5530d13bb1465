/** Restarts the logic once a night, which gives its memory back, and does it between two items. */
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { acquireUpdateLock, releaseUpdateLock } from './updateCoordinator';
import { isSomebodyChoosing } from '../remoteControl/isSomebodyChoosing';
import { screen } from '../screen';
import { getCurrentTime } from '../serverClock';
import { PlayerCovered, RestartFailed, restartPrepared } from './PreparedRestart';
import {
  fractionalHour,
  hasMissedWindow,
  isInReloadWindow,
  shouldPendReload,
  windowKeyFor,
} from './reloadWindow';
import { useScheduledReloadStore } from './scheduledReloadState';
import type { AppLifecycleEvent } from '../supervision/appLifecycle';
import { getUpdateStatus, OTA_HARD_DISABLED } from '../updates/updateStatus';

const log = getLogger('scheduled-reload');

export const SCHEDULED_RELOAD_DONE_KEY = ACCOUNT_KEYS.SCHEDULED_RELOAD_DONE;
/** For whoever looks at the storage. */
const REASON_KEY = ACCOUNT_KEYS.SCHEDULED_RELOAD_REASON;
const REASON = 'scheduled_memory_reset';
const MARKS_LIMIT_MS = 10_000;
/** As long as the window: an older run can't be one that this night's restart has begun. */
const YOUNG_MS = 30 * 60_000;

export class ScheduledReloadService {
  private readonly sinceStart = new Stopwatch();
  private readonly sincePending = new Stopwatch();
  private isTriggering = false;
  /** When the player went behind something else, or to sleep with its television, if that may have cost it a window. */
  private leftAt: Date | null = null;

  constructor(
    private readonly storage: KeyValueStore = device.storage,
    private readonly restart: typeof restartPrepared = restartPrepared,
    private readonly lock = { acquire: acquireUpdateLock, release: releaseUpdateLock },
    /** The server's time as far as it is known: televisions wake with any date. */
    private readonly now = getCurrentTime,
    private readonly state: typeof useScheduledReloadStore = useScheduledReloadStore,
  ) {
    this.sinceStart.start();
  }

  async loadCompletedWindowKey(): Promise<void> {
    const key = await guarded(log.warn, '[SCHEDULED-RELOAD] Falha ao carregar janela concluída', () =>
      this.storage.get(SCHEDULED_RELOAD_DONE_KEY),
    );
    if (key) this.state.setState({ lastCompletedWindowKey: key });
  }

  /** Follows the clock into the window and out of it, and doesn't wait for the end of an item for ever. */
  checkTime(): void {
    const date = new Date(this.now());
    const state = this.state.getState();
    const { isPendingReload, lastCompletedWindowKey, fallbackTimeoutMs } = state;
    const isDue = isInReloadWindow(date, state) || this.hasSleptThrough(date);
    const inWindow = !OTA_HARD_DISABLED && state.isEnabled && isDue;
    const windowKey = windowKeyFor(date);
    log.debug('[SCHEDULED-RELOAD] Time check', {
      currentHour: Math.round(100 * fractionalHour(date)) / 100,
      inWindow,
      isPending: isPendingReload,
      windowKey,
      lastCompletedWindowKey,
    });
    if (isPendingReload && !this.sincePending.isWithin(fallbackTimeoutMs)) {
      log.warn('[SCHEDULED-RELOAD] Fallback timeout — forcing reload (no media transition in 30min)');
      void this.trigger();
    } else if (shouldPendReload({ inWindow, isPendingReload, windowKey, lastCompletedWindowKey })) {
      this.markReloadPending();
    } else if (isPendingReload && !inWindow) {
      log.info('[SCHEDULED-RELOAD] Window passed without reload - pending reset');
      this.state.setState({ isPendingReload: false });
    } else if (isPendingReload && !this.shouldTrigger()) {
      log.info('[SCHEDULED-RELOAD] Pending reload waiting for safe trigger conditions');
    }
  }

  /**
   * A television that is switched off every night never sees the window. It makes up for it as it wakes, while the picture
   * is only just coming on.
   */
  readonly followLifecycle = ({ phase, prevState }: AppLifecycleEvent): void => {
    const now = new Date(this.now());
    // A start behind the home screen is as good as a restart, and its clock may not be set yet.
    if (phase === 'background' && prevState === 'active') this.leftAt ??= now;
    if (phase !== 'foreground') return;
    const { isEnabled, lastCompletedWindowKey } = this.state.getState();
    const isDone = lastCompletedWindowKey === windowKeyFor(now);
    if (OTA_HARD_DISABLED || !isEnabled || isDone || !this.hasSleptThrough(now)) {
      this.leftAt = null;
      return;
    }
    log.info('[SCHEDULED-RELOAD] Window slept through - reloading now');
    this.markReloadPending();
    if (this.shouldTrigger()) void this.trigger();
  };

  private hasSleptThrough(now: Date): boolean {
    return this.leftAt !== null && hasMissedWindow(this.leftAt, now, this.state.getState());
  }

  readonly markReloadPending = (): void => {
    if (this.state.getState().isPendingReload) return;
    log.info('[SCHEDULED-RELOAD] Marked as pending');
    this.sincePending.start();
    this.state.setState({ isPendingReload: true });
  };

  /** This night has had its restart. */
  readonly markReloadComplete = (): void => {
    const lastReloadTimestamp = this.now();
    const lastCompletedWindowKey = windowKeyFor(new Date(lastReloadTimestamp));
    this.state.setState({ isPendingReload: false, lastReloadTimestamp, lastCompletedWindowKey });
    void guarded(log.warn, '[SCHEDULED-RELOAD] Falha ao persistir janela concluída', () =>
      this.storage.set(SCHEDULED_RELOAD_DONE_KEY, lastCompletedWindowKey),
    );
  };

  readonly shouldTrigger = (): boolean => {
    const { isApplying, isDownloading } = getUpdateStatus();
    const { isPendingReload } = this.state.getState();
    return isPendingReload && !this.isTriggering && !screen.isShuttingDown && !isApplying && !isDownloading;
  };

  /** Never rejects. When it returns, the logic runs on. */
  readonly trigger = async (): Promise<void> => {
    if (this.isTriggering || isSomebodyChoosing()) return;
    const lock = this.lock.acquire('scheduled_reload');
    if (!lock.acquired) {
      log.warn('[SCHEDULED-RELOAD] adiado — update em andamento', { heldBy: lock.heldBy });
      return;
    }
    this.isTriggering = true;
    this.state.setState({ reloadReason: 'scheduled_reload' });
    try {
      // Before the restart: a night that the next start doesn't know of would have another one, and another.
      const marks = new Map([
        [SCHEDULED_RELOAD_DONE_KEY, windowKeyFor(new Date(this.now()))],
        [REASON_KEY, REASON],
      ]);
      const stored = this.storage.setMany(marks).then(() => true);
      const isStored = await inTime(stored, MARKS_LIMIT_MS, false);
      // A store that has stopped answering does so again in a new process, and only there.
      if (!isStored && this.sinceStart.isWithin(YOUNG_MS)) throw new Error('O armazenamento não responde');
      await this.restart({
        reason: REASON,
        source: 'scheduledReloadService',
        insists: false,
        onTimeout: (limit) =>
          log.warn('[SCHEDULED-RELOAD] prepareForReload timeout - proceeding with reload', limit),
      });
    } catch (error) {
      log.error('[SCHEDULED-RELOAD] Failed to trigger reload', { error: errorText(error) });
      // One attempt at the restart itself is enough for a night: each costs the shop a dark screen.
      if (error instanceof RestartFailed) this.markReloadComplete();
      // Many televisions wake to their home screen, and the player comes back to the front a moment later.
      if (!(error instanceof PlayerCovered)) this.leftAt = null;
    } finally {
      this.lock.release('scheduled_reload');
      this.state.setState({ isPendingReload: false, reloadReason: null });
      this.isTriggering = false;
    }
  };
}

export const scheduledReloadService = new ScheduledReloadService();

export const {
  markReloadPending,
  markReloadComplete,
  shouldTrigger: shouldTriggerReload,
  trigger: triggerScheduledReload,
} = scheduledReloadService;
