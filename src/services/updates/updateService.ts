/** Keeps the application's logic current over the air: checks, downloads and applies, and tells how far it is. */
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { SingleFlight } from '../../lib/SingleFlight';
import { device, type Device, type UpdateManifest } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { acquireUpdateLock, releaseUpdateLock } from '../restart/updateCoordinator';
import { screen, type Screen } from '../screen';
import { getManifestCreatedAt, getUpdateReason } from './manifestFacts';
import { getNetworkReachability, isReachableForDownload } from './networkReachability';
import { isOtaRedundantWithEmbedded } from './otaRedundancy';
import { pausingVideos } from './pausingVideos';
import { PlayerCovered, restartPrepared } from '../restart/PreparedRestart';
import { UpdateRecord } from './UpdateRecord';
import { useUpdateManagerStore, type UpdateStatusStore } from './updateStatus';

const log = getLogger('update-manager');

/** The picture stands still while an update that is about to be applied is looked at once more. */
const LAST_LOOK_LIMIT_MS = 5000;
const OFFLINE_TEXT = 'Sem conexão com a internet. Verifique sua conexão e tente novamente.';
const NO_INTERNET_TEXT = 'Conectado à rede, mas sem acesso à internet. Verifique sua conexão.';

/**
 * How an apply ended, since the logic still runs: there was nothing to apply, something else came first (another flow, or
 * what lies in front of the player), or it failed.
 */
export type ApplyOutcome = 'none' | 'postponed' | 'failed';

interface Dependencies {
  platform?: Pick<Device, 'updater' | 'network' | 'build'>;
  status?: UpdateStatusStore;
  record?: UpdateRecord;
  owner?: Pick<Screen, 'setUpdateDownloading'>;
  restart?: typeof restartPrepared;
  lock?: { acquire: typeof acquireUpdateLock; release: typeof releaseUpdateLock };
}

/** No operation rejects: each tells its failure in `updateError`. Whoever asks for one that runs waits for it. */
export class UpdateService {
  private readonly platform;
  private readonly status;
  private readonly record;
  private readonly owner;
  private readonly restart;
  private readonly lock;
  private readonly checking = new SingleFlight<void>();
  private readonly downloading = new SingleFlight<void>();
  private readonly applying = new SingleFlight<ApplyOutcome>();
  private isUrgent = false;

  constructor({
    platform = device,
    status = useUpdateManagerStore,
    record = new UpdateRecord(),
    owner = screen,
    restart = restartPrepared,
    lock = { acquire: acquireUpdateLock, release: releaseUpdateLock },
  }: Dependencies = {}) {
    this.platform = platform;
    this.status = status;
    this.record = record;
    this.owner = owner;
    this.restart = restart;
    this.lock = lock;
  }

  readonly checkForUpdate = (): Promise<void> => {
    if (this.checking.isRunning) log.info('Already checking for updates');
    return this.checking.run(() => this.check());
  };

  readonly downloadUpdate = (): Promise<void> => {
    if (this.downloading.isRunning) log.info('Already downloading update');
    return this.downloading.run(() => this.download());
  };

  /** Settles only when the logic runs on. */
  readonly applyUpdate = (): Promise<ApplyOutcome> => {
    if (this.applying.isRunning) log.warn('applyUpdate já em andamento — chamada duplicada ignorada');
    return this.applying.run(() => this.apply());
  };

  /** The next check offers the update again. */
  readonly dismissUpdate = (): void => {
    log.info('Update dismissed by user');
    this.status.setState({ updateError: null });
    this.dropOffer();
  };

  readonly getSystemHealthStatus = (): { isSystemHealthy: boolean; systemMessages: string[] } => {
    const { isEnabled, updateError } = this.status.getState();
    return {
      isSystemHealthy: isEnabled && !updateError,
      systemMessages: [
        ...(isEnabled ? [] : ['Updates disabled in development mode']),
        ...(updateError ? [`Update error: ${updateError}`] : []),
      ],
    };
  };

  /** For an update that the platform holds already. An urgent one doesn't wait for the end of an item. */
  readonly markUpdatePending = (updateId: string | null, urgent = false): void => {
    if (urgent) this.isUrgent = true;
    if (this.status.getState().isUpdatePending) return;
    this.status.setState({
      isUpdatePending: true,
      isUpdateAvailable: false,
      ...(updateId && { availableVersion: updateId }),
    });
  };

  readonly isPendingUpdateUrgent = (): boolean => this.isUrgent;

  /** Null while the logic of the installed package runs. */
  get runningUpdateId(): string | null {
    const { updateId, manifest } = this.platform.updater;
    return updateId ?? manifest?.id ?? null;
  }

  private async check(): Promise<void> {
    if (!this.status.getState().isEnabled) return log.info('Updates are disabled, skipping check');
    const reachability = await getNetworkReachability(this.platform.network);
    this.status.setState(reachability);
    if (!isReachableForDownload(reachability)) {
      return log.info('Device is offline - skipping update check', reachability);
    }
    this.status.setState({ isCheckingForUpdate: true, updateError: null });
    const { updater } = this.platform;
    const { channel, runtimeVersion, isEmbeddedLaunch } = updater;
    const currentUpdateId = this.runningUpdateId ?? 'embedded';
    // Twice a minute: not for a log that is uploaded, and stored meanwhile.
    log.debug('Checking for updates...', { channel, runtimeVersion, currentUpdateId, isEmbeddedLaunch });
    try {
      const answer = await updater.check();
      this.status.setState({ lastSuccessfulCheckAt: Date.now() });
      log.debug('Update check result', { ...answer, currentUpdateId });
      if (answer.isAvailable) await this.judgeOffer(answer.manifest);
      else {
        log.debug('No update available', { reason: getUpdateReason(answer) ?? 'unknown' });
        this.dropOffer();
      }
    } catch (error) {
      this.failToReach('Error checking for updates', error);
    } finally {
      this.status.setState({ isCheckingForUpdate: false });
    }
  }

  private async judgeOffer(manifest: UpdateManifest): Promise<void> {
    const id = manifest.id || 'unknown';
    const { isUpdatePending, availableVersion } = this.status.getState();
    if (isUpdatePending && availableVersion !== null && id !== availableVersion) {
      return log.info('Outro update já aguarda o reload — oferta fica para depois', { id, availableVersion });
    }
    if (this.isRedundant(manifest, 'OTA redundante ignorado (mesma jsVersion do embarcado)')) {
      return this.dropOffer();
    }
    const refusedId = await this.record.getRefusedUpdate();
    if (id === refusedId) {
      log.debug('Update recusado: já foi aplicado e não iniciou', { id });
      return this.dropOffer();
    }
    if (refusedId !== null) await this.record.forgetRefusedUpdate();
    if (await this.record.isUpdateAlreadyApplied(id)) {
      if (id === this.runningUpdateId) {
        log.info('Update already applied (confirmed by currentUpdateId), skipping', { id });
        return this.dropOffer();
      }
      log.warn('Applied marker inconsistent with current updateId; clearing marker', {
        id,
        runningId: this.runningUpdateId,
      });
      await this.record.removeAppliedUpdate(id);
    }
    log.info('Update available', { id, createdAt: manifest.createdAt });
    this.status.setState({
      isUpdateAvailable: true,
      availableVersion: id,
      updateMessage: `Nova atualização disponível (${id.slice(0, 8)}...)`,
      updateCreatedAt: getManifestCreatedAt(manifest),
    });
  }

  /** A downloaded update keeps its name: by it the next start knows what became of the update. */
  private dropOffer(): void {
    const { isUpdatePending } = this.status.getState();
    this.status.setState({
      isUpdateAvailable: false,
      updateMessage: null,
      ...(!isUpdatePending && { availableVersion: null }),
    });
  }

  private async download(): Promise<void> {
    if (!this.status.getState().isEnabled) return log.info('Updates are disabled, skipping download');
    const reachability = await getNetworkReachability(this.platform.network);
    this.status.setState(reachability);
    if (!isReachableForDownload(reachability)) {
      log.warn('Cannot download update - device is offline', reachability);
      return this.status.setState({ updateError: OFFLINE_TEXT });
    }
    const isRedundant = await this.isNewestRedundant(
      'OTA redundante ignorado no download (mesma jsVersion do embarcado)',
      'check pré-download falhou (ignorado, segue p/ download)',
    );
    if (isRedundant) return this.dropOffer();

    log.info('Baixando atualização — vídeo pausado');
    this.status.setState({ isDownloading: true, updateError: null, downloadProgress: 0 });
    try {
      const update = await pausingVideos(this.owner, () => this.platform.updater.fetch());
      if (update.isNew) {
        log.info('Update downloaded successfully');
        const { id } = update.manifest;
        this.status.setState({
          isUpdatePending: true,
          isUpdateAvailable: false,
          downloadProgress: 100,
          // By its name the next start knows what became of it.
          ...(id && { availableVersion: id }),
        });
      } else {
        log.info('Oferta sem update para baixar — o próximo check decide');
        this.dropOffer();
      }
    } catch (error) {
      this.failToReach('Error downloading update', error);
      this.status.setState({ downloadProgress: 0 });
    } finally {
      this.status.setState({ isDownloading: false });
      log.info('Download da atualização terminado — vídeo liberado');
    }
  }

  private async apply(): Promise<ApplyOutcome> {
    const { isEnabled, isUpdatePending, availableVersion } = this.status.getState();
    if (!isEnabled) {
      log.info('Updates are disabled, skipping apply');
      return 'none';
    }
    if (!isUpdatePending) {
      log.warn('No update pending to apply');
      return 'none';
    }
    const isRedundant = this.isNewestRedundant(
      'applyUpdate abortado — OTA redundante (mesma jsVersion do embarcado)',
      'check no applyUpdate falhou (ignorado, segue com o apply)',
    );
    if (await inTime(isRedundant, LAST_LOOK_LIMIT_MS, false)) {
      await this.record.forgetApply();
      this.isUrgent = false;
      this.status.setState({ isUpdatePending: false, isUpdateAvailable: false });
      this.dropOffer();
      return 'none';
    }
    const lock = this.lock.acquire('ota');
    if (!lock.acquired) {
      log.warn('applyUpdate adiado — outro fluxo de update ativo', { heldBy: lock.heldBy });
      return 'postponed';
    }
    this.status.setState({ isApplying: true, updateError: null });
    try {
      await this.record.beginApply(availableVersion);
      log.info('Aplicando atualização — iniciando reload coordenado', { id: availableVersion });
      return await this.restart({
        reason: 'ota_update',
        source: 'updateService',
        insists: true,
        onTimeout: (limit) => log.warn('prepareForReload timeout — aplicando mesmo assim', limit),
      });
    } catch (error) {
      this.fail('Error applying update', error);
      await this.record.failApply();
      return error instanceof PlayerCovered ? 'postponed' : 'failed';
    } finally {
      this.lock.release('ota');
      this.status.setState({ isApplying: false });
    }
  }

  /** Asks once more: since the last check, the server may have taken the update back or replaced it. */
  private async isNewestRedundant(redundantText: string, failureText: string): Promise<boolean> {
    const answer = await guarded(log.warn, failureText, () => this.platform.updater.check());
    return answer?.isAvailable === true && this.isRedundant(answer.manifest, redundantText);
  }

  private isRedundant(manifest: UpdateManifest, text: string): boolean {
    const { redundant, reason } = isOtaRedundantWithEmbedded(manifest, this.platform);
    if (redundant) log.warn(text, { id: manifest.id, reason });
    return redundant;
  }

  /** The platform's guess at the internet stops no attempt, but it explains to people why one has failed. */
  private failToReach(what: string, error: unknown): void {
    this.fail(what, error);
    if (this.status.getState().isInternetReachable === false) {
      this.status.setState({ updateError: NO_INTERNET_TEXT });
    }
  }

  private fail(what: string, error: unknown): void {
    const text = errorText(error) || 'Unknown error';
    log.error(what, { error: text });
    this.status.setState({ updateError: text });
  }
}

export const updateService = new UpdateService();
