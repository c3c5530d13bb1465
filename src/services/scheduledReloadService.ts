/** Restarts the logic once a night, which gives its memory back, and does it between two items. */
import { create } from 'zustand';

import { errorText } from '../lib/errorText';
import { guarded } from '../lib/guarded';
import { device, type KeyValueStore } from '../platform';
import { getLogger } from './logging/getLogger';
import { acquireUpdateLock, releaseUpdateLock } from './reload/updateCoordinator';
import { screen, type Screen } from './screen';
import { getCurrentTime } from './serverClock';
import { RestartFailed, restartPrepared } from './updates/PreparedRestart';
import { isInReloadWindow, localDateKey, shouldPendReload, type ReloadWindow } from './updates/reloadWindow';
import { getUpdateStatus, OTA_HARD_DISABLED } from './updates/updateStatus';

const log = getLogger('scheduled-reload');

export const SCHEDULED_RELOAD_DONE_KEY = '@quenvaris:scheduled_reload_done_window';

export interface ScheduledReloadState extends ReloadWindow {
  /** It waits for the end of an item. */
  isPendingReload: boolean;
  /** The last night whose restart was tried. */
  lastCompletedWindowKey: string | null;
}

interface Dependencies {
  storage?: KeyValueStore;
  owner?: Pick<Screen, 'isShuttingDown'>;
  restart?: typeof restartPrepared;
  updateStatus?: typeof getUpdateStatus;
  lock?: { acquire: typeof acquireUpdateLock; release: typeof releaseUpdateLock };
  /** The server's time as far as it is known: televisions wake with any date. */
  now?: () => number;
}

export class ScheduledReloadService {
  readonly store = create<ScheduledReloadState>()(() => ({
    isPendingReload: false,
    lastCompletedWindowKey: null,
    reloadWindowStart: 3,
    reloadWindowEnd: 3.5,
  }));
  private readonly storage;
  private readonly owner;
  private readonly restart;
  private readonly updateStatus;
  private readonly lock;
  private readonly now;
  private isTriggering = false;

  constructor({
    storage = device.storage,
    owner = screen,
    restart = restartPrepared,
    updateStatus = getUpdateStatus,
    lock = { acquire: acquireUpdateLock, release: releaseUpdateLock },
    now = getCurrentTime,
  }: Dependencies = {}) {
    this.storage = storage;
    this.owner = owner;
    this.restart = restart;
    this.updateStatus = updateStatus;
    this.lock = lock;
    this.now = now;
  }

  async loadCompletedWindowKey(): Promise<void> {
    const key = await guarded(log.warn, '[SCHEDULED-RELOAD] Falha ao carregar janela concluída', () =>
      this.storage.get(SCHEDULED_RELOAD_DONE_KEY),
    );
    if (key) this.store.setState({ lastCompletedWindowKey: key });
  }

  /** Follows the clock into the window and out of it. */
  checkTime(): void {
    const date = new Date(this.now());
    const { isPendingReload, lastCompletedWindowKey, ...window } = this.store.getState();
    const inWindow = !OTA_HARD_DISABLED && isInReloadWindow(date, window);
    const facts = { inWindow, isPendingReload, windowKey: localDateKey(date), lastCompletedWindowKey };
    if (shouldPendReload(facts)) {
      log.info('[SCHEDULED-RELOAD] Marked as pending', facts);
      this.store.setState({ isPendingReload: true });
    } else if (!inWindow && isPendingReload) {
      log.info('[SCHEDULED-RELOAD] Window passed without reload - pending reset');
      this.store.setState({ isPendingReload: false });
    }
  }

  readonly shouldTrigger = (): boolean => {
    const { isApplying, isDownloading } = this.updateStatus();
    return (
      this.store.getState().isPendingReload &&
      !this.isTriggering &&
      !this.owner.isShuttingDown &&
      !isApplying &&
      !isDownloading
    );
  };

  /** Never rejects. When it returns, the logic runs on. */
  readonly trigger = async (): Promise<void> => {
    if (this.isTriggering) return;
    const lock = this.lock.acquire('scheduled_reload');
    if (!lock.acquired) {
      log.warn('[SCHEDULED-RELOAD] adiado — update em andamento', { heldBy: lock.heldBy });
      return;
    }
    this.isTriggering = true;
    const windowKey = localDateKey(new Date(this.now()));
    try {
      // Before the restart: a night that the next start doesn't know of would have another one, and another.
      await this.storage.set(SCHEDULED_RELOAD_DONE_KEY, windowKey);
      await this.restart({
        reason: 'scheduled_memory_reset',
        source: 'scheduledReloadService',
        insists: false,
      });
    } catch (error) {
      log.error('[SCHEDULED-RELOAD] Failed to trigger reload', { error: errorText(error) });
      // One attempt at the restart itself is enough for a night: each costs the shop a dark screen.
      if (error instanceof RestartFailed) this.store.setState({ lastCompletedWindowKey: windowKey });
    } finally {
      this.lock.release('scheduled_reload');
      this.store.setState({ isPendingReload: false });
      this.isTriggering = false;
    }
  };
}

export const scheduledReloadService = new ScheduledReloadService();

export const {
  store: useScheduledReloadStore,
  shouldTrigger: shouldTriggerReload,
  trigger: triggerScheduledReload,
} = scheduledReloadService;

export const getScheduledReloadState = useScheduledReloadStore.getState;
