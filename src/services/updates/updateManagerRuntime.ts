/** Drives the over-the-air updates by itself: looks for one, downloads it, and has it applied between two items. */
import { PAIRING_CODE_TTL_MS } from '../../constants/timingConstants';
import { HeldManager } from '../../lib/HeldManager';
import { uptimeMs } from '../../lib/Stopwatch';
import { device, type Device, type PendingUpdate } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { isSomebodyChoosing } from '../remoteControl/isSomebodyChoosing';
import { pendingReloadCoordinator } from '../restart/PendingReloadCoordinator';
import { screen } from '../screen';
import { AutoDownload } from './AutoDownload';
import { getManifestCreatedAt } from './manifestFacts';
import { checkNetworkStatus, isReachableForDownload } from './networkReachability';
import { isOtaRedundantWithEmbedded } from './otaRedundancy';
import { shouldRunUpdateCheck } from './shouldRunUpdateCheck';
import { UpdateCircuitBreaker } from './UpdateCircuitBreaker';
import { UpdateRecord } from './UpdateRecord';
import { updateService, type UpdateService } from './updateService';
import {
  OTA_HARD_DISABLED,
  useUpdateManagerStore,
  type UpdateStatus,
  type UpdateStatusStore,
} from './updateStatus';

const log = getLogger('update-manager');
const pendingLog = getLogger('native-pending-sync');

const POLL_MS = 30_000;
const AUTO_APPLY_GRACE_MS = 10_000;

interface Dependencies {
  service?: UpdateService;
  platform?: Pick<Device, 'updater' | 'network' | 'build'>;
  status?: UpdateStatusStore;
  record?: UpdateRecord;
  breaker?: UpdateCircuitBreaker;
  coordinator?: Pick<typeof pendingReloadCoordinator, 'request'>;
}

export class UpdateManagerRuntime {
  private readonly service;
  private readonly platform;
  private readonly status;
  private readonly record;
  private readonly breaker;
  private readonly coordinator;
  private readonly downloads;
  private readonly manager = new HeldManager(
    () => this.start(),
    () => this.stop(),
  );
  private isRunning = false;
  private isInitialized = false;
  private subscriptions: (() => void)[] = [];
  private polling: ReturnType<typeof setInterval> | undefined;
  private applyTimer: ReturnType<typeof setTimeout> | undefined;
  /** In uptime. */
  private lastCheckAt = -Infinity;
  /** As it was at the start: what the platform still holds of it is left alone. */
  private refusedId: string | null = null;
  private heldByPlatform: string | null = null;

  constructor({
    service = updateService,
    platform = device,
    status = useUpdateManagerStore,
    record = new UpdateRecord(),
    breaker = UpdateCircuitBreaker.getInstance(),
    coordinator = pendingReloadCoordinator,
  }: Dependencies = {}) {
    this.service = service;
    this.platform = platform;
    this.status = status;
    this.record = record;
    this.breaker = breaker;
    this.coordinator = coordinator;
    this.downloads = new AutoDownload(service, status, () => this.isOn);
  }

  /** Runs for as long as somebody holds it. Returns the release. */
  readonly registerConsumer = (): (() => void) => this.manager.registerConsumer();

  private start(): void {
    this.isRunning = true;
    this.subscriptions = [
      this.onChange(['isEnabled'], () => this.syncPolling()),
      this.onChange(
        [
          'isEnabled',
          'isUpdateAvailable',
          'isUpdatePending',
          'isDownloading',
          'isApplying',
          'availableVersion',
        ],
        () => void this.downloads.attemptAutoDownload(),
      ),
      this.onChange(['isUpdatePending'], () => {
        if (this.status.getState().isUpdatePending) this.downloads.resetBackoff();
      }),
      this.onChange(['isEnabled', 'isUpdatePending'], () => this.scheduleAutoApply()),
      this.startNetworkMonitor(),
      this.platform.updater.subscribe((pending) => this.takePending(pending, false)),
    ];
    if (this.isInitialized) this.goOn();
    else void this.initializeUpdateManager();
  }

  private stop(): void {
    this.isRunning = false;
    this.subscriptions.forEach((end) => end());
    this.syncPolling();
    clearTimeout(this.applyTimer);
    this.downloads.stop();
  }

  private goOn(): void {
    this.syncPolling();
    void this.downloads.attemptAutoDownload();
    this.scheduleAutoApply();
  }

  /** Whether updates run by themselves now. */
  private get isOn(): boolean {
    return this.isRunning && this.status.getState().isEnabled;
  }

  private async initializeUpdateManager(): Promise<void> {
    this.isInitialized = true;
    const { updater, build } = this.platform;
    const { channel, runtimeVersion } = updater;
    const isEnabled = updater.isEnabled && !OTA_HARD_DISABLED;
    const currentVersion = build.logicVersion || runtimeVersion || '1.0.0';
    const currentUpdateCreatedAt = getManifestCreatedAt(updater.manifest);
    log.info('=== OTA INITIALIZATION START ===');
    log.info('Initializing update manager', {
      isEnabled,
      currentVersion,
      channel,
      runtimeVersion,
      currentUpdateId: this.service.runningUpdateId ?? 'embedded',
      currentUpdateCreatedAt,
      OTA_HARD_DISABLED,
    });
    const settled = await this.record.settleApply(this.service.runningUpdateId);
    if (settled?.isApplied) await this.breaker.onSuccess();
    else if (settled) await this.breaker.onFailure(`update ${settled.id} não iniciou`);
    this.refusedId = await this.record.getRefusedUpdate();
    this.status.setState({ isEnabled, currentVersion, channel, runtimeVersion, currentUpdateCreatedAt });
    if (isEnabled) log.info('Update manager initialized');
    else {
      const reason = OTA_HARD_DISABLED
        ? 'OTA_HARD_DISABLED=true (kill switch ativo)'
        : 'Updater desabilitado no pacote nativo';
      log.warn('=== OTA DISABLED ===', { reason });
    }
    // The platform was faster than this logic, and little is lost yet by another start.
    this.takePending(updater.pending, true);
    this.goOn();
  }

  private onChange(fields: readonly (keyof UpdateStatus)[], react: () => void): () => void {
    return this.status.subscribe((now, before) => {
      if (fields.some((field) => now[field] !== before[field])) react();
    });
  }

  private startNetworkMonitor(): () => void {
    const { network } = this.platform;
    void checkNetworkStatus(network).then((reachability) => {
      this.status.setState(reachability);
      if (isReachableForDownload(reachability)) return;
      log.info('Device is offline - update checks will be skipped', reachability);
    });
    return network.subscribe(({ isConnected, isInternetReachable }) => {
      const before = this.status.getState();
      if (isConnected === before.isOnline && isInternetReachable === before.isInternetReachable) return;
      const current = { isOnline: isConnected, isInternetReachable };
      const previous = { isOnline: before.isOnline, isInternetReachable: before.isInternetReachable };
      log.info('Network status changed', { previous, current });
      this.status.setState(current);
    });
  }

  private syncPolling(): void {
    if (this.isOn) this.startPolling();
    else if (this.polling !== undefined) {
      clearInterval(this.polling);
      this.polling = undefined;
      log.info('Polling timer cleaned up on unmount');
    }
  }

  private startPolling(): void {
    if (this.polling !== undefined) return;
    log.info('Starting persistent polling (30-second interval)');
    this.polling = setInterval(() => this.poll('interval'), POLL_MS);
    this.poll('immediate');
  }

  private poll(reason: 'immediate' | 'interval'): void {
    const now = uptimeMs();
    if (!shouldRunUpdateCheck(reason, now, this.lastCheckAt, this.status.getState())) return;
    log.debug('Persistent polling check triggered', {
      reason,
      now: dateOf(now),
      lastCheckAt: dateOf(this.lastCheckAt),
    });
    this.lastCheckAt = now;
    void this.service.checkForUpdate();
  }

  /** The platform downloads by itself too. */
  private takePending({ isPending, available }: PendingUpdate, isUrgent: boolean): void {
    const { isEnabled, isDownloading, isUpdatePending } = this.status.getState();
    if (!isPending || !isEnabled || isDownloading || isUpdatePending) return;
    const updateId = available?.id ?? 'unknown';
    // One that doesn't start must not keep the next one from being downloaded.
    if (updateId === this.refusedId || updateId === this.heldByPlatform) return;
    this.heldByPlatform = updateId;
    const { redundant, reason } = isOtaRedundantWithEmbedded(available, this.platform);
    if (redundant) {
      pendingLog.warn('OTA pendente NATIVO é redundante — NÃO aplicando (reload evitado)', {
        updateId,
        reason,
      });
      return;
    }
    pendingLog.warn(
      isUrgent
        ? 'Update pendente detectado no estado NATIVO (baixado em sessão anterior) — reconciliando p/ auto-apply'
        : 'Update pendente detectado no estado NATIVO — reconciliando p/ auto-apply',
      { updateId },
    );
    this.service.markUpdatePending(available?.id ?? null, isUrgent);
  }

  private get mayApply(): boolean {
    return this.isOn && this.status.getState().isUpdatePending;
  }

  private scheduleAutoApply(waitMs = AUTO_APPLY_GRACE_MS): void {
    clearTimeout(this.applyTimer);
    if (!this.mayApply) return;
    this.applyTimer = setTimeout(() => {
      if (!this.mayApply) return;
      if (this.service.isPendingUpdateUrgent()) {
        log.warn('OTA pendente URGENTE (reconciliado) — aplicando imediatamente');
        void this.apply();
      } else {
        // Somebody may be typing the code: it is replaced before it expires, and the restart comes then.
        const maxWaitMs = screen.awaitsPairing ? PAIRING_CODE_TTL_MS : undefined;
        this.coordinator.request('ota_update', () => this.apply(), maxWaitMs);
      }
    }, waitMs);
  }

  private async apply(): Promise<void> {
    if (!this.mayApply) return;
    if (isSomebodyChoosing()) return this.scheduleAutoApply();
    const { allowed, waitTime } = await this.breaker.canExecute();
    if (!allowed) return this.scheduleAutoApply(waitTime);
    const outcome = await this.service.applyUpdate();
    // What came first ends. A restart that failed would most likely fail again, and each attempt costs the shop a dark
    // screen: the update comes with the next restart.
    if (outcome === 'postponed') this.scheduleAutoApply();
    else if (outcome === 'failed') await this.breaker.onFailure('o reload não aconteceu');
  }
}

/** For people: what is measured in uptime, as the clock stands now. */
const dateOf = (uptime: number): string | null =>
  uptime === -Infinity ? null : new Date(Date.now() - uptimeMs() + uptime).toISOString();

export const updateManagerRuntime = new UpdateManagerRuntime();
