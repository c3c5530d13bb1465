import * as v from 'valibot';

import { errorText } from '../../lib/errorText';
import { guarded, guardedSync } from '../../lib/guarded';
import { RetryPauses } from '../../lib/RetryPauses';
import { schemaIssuesText } from '../../lib/schemaIssues';
import { SingleFlight } from '../../lib/SingleFlight';
import { sleep } from '../../lib/sleep';
import { device, type Device, type InstallCapabilities } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService } from '../mediaCacheService';
import { keyStack, type KeyStack } from '../remoteControl/KeyStack';
import { acquireUpdateLock, releaseUpdateLock } from '../restart/updateCoordinator';
import { screen, type Screen } from '../screen';
import { getNetworkReachability, isReachableForDownload } from '../updates/networkReachability';
import { pausingVideos } from '../updates/pausingVideos';
import { evaluateEligibility, resolveInstallMethod, type Eligibility } from './eligibility';
import { Installer } from './Installer';
import { InstallReports } from './InstallReports';
import { useNativeUpdateStore, type createNativeUpdateStatus } from './nativeUpdateStatus';
import { PackageDownload, WrongPackage } from './PackageDownload';
import { NativeUpdatePayloadSchema, type InstallMethod, type NativeUpdatePayload } from './payload';
import { isSameBuildQuarantined, PendingInstall, PRESENCE_MS, wasAskedLately } from './PendingInstall';
import { settleLastUpdate } from './settleLastUpdate';

const log = getLogger('native-update');

/** For the players to let go of their decoders. */
const PAUSE_MS = 600;
/** Each attempt may load the whole package, and videos stand still for its first minutes. */
const RETRY = { baseMs: 3_600_000, maxMs: 12 * 3_600_000 };

interface Dependencies {
  platform?: Pick<Device, 'nativeServices' | 'network' | 'build'>;
  status?: ReturnType<typeof createNativeUpdateStatus>;
  pending?: PendingInstall;
  packages?: PackageDownload;
  reports?: InstallReports;
  owner?: Pick<Screen, 'canReport' | 'setUpdateDownloading' | 'setShuttingDown'>;
  mediaDownloads?: Pick<typeof mediaCacheService, 'setDownloadsEnabled'>;
  lock?: { acquire: typeof acquireUpdateLock; release: typeof releaseUpdateLock };
  keys?: Pick<KeyStack, 'join' | 'sinceLastPress'>;
}

/** Replaces the whole application by a package that the server offers. Older packages lack the means: nothing happens. */
export class NativeUpdate {
  private readonly platform;
  private readonly status;
  private readonly pending;
  private readonly packages;
  private readonly reports;
  private readonly owner;
  private readonly mediaDownloads;
  private readonly lock;
  private readonly keys;
  /** One update at a time; a further offer is ignored, for the server repeats it. */
  private isInHand = false;
  /** Nobody seemed to be there to confirm it. */
  private unconfirmed: NativeUpdatePayload | null = null;
  /** An earlier run may have left an update, or this one may have lost the network during its download. */
  private isToBeResumed = true;
  private readonly lookingBack = new SingleFlight<NativeUpdatePayload | null>();
  private readonly retries = new RetryPauses(() => void this.resume(), RETRY);

  constructor({
    platform = device,
    status = useNativeUpdateStore,
    pending = new PendingInstall(),
    packages = new PackageDownload(),
    reports = new InstallReports(),
    owner = screen,
    mediaDownloads = mediaCacheService,
    lock = { acquire: acquireUpdateLock, release: releaseUpdateLock },
    keys = keyStack,
  }: Dependencies = {}) {
    this.platform = platform;
    this.status = status;
    this.pending = pending;
    this.packages = packages;
    this.reports = reports;
    this.owner = owner;
    this.mediaDownloads = mediaDownloads;
    this.lock = lock;
    this.keys = keys;
    keys.join({ onPress: () => this.askWhoeverIsThere() });
  }

  /** Takes what the server offers. Never rejects. */
  readonly handleOffer = async (offer: unknown): Promise<void> => {
    const checked = v.safeParse(NativeUpdatePayloadSchema, offer);
    if (!checked.success) {
      log.warn('Payload de native_update inválido', { issues: schemaIssuesText(checked.issues) });
      return;
    }
    // Servers offer as soon as the screen has authenticated, which is also when it looks back.
    await this.lookBack();
    await this.takeInHand(checked.output);
  };

  /**
   * To be called whenever the screen has authenticated on a connection: tells the server what it has missed, and goes
   * on with an update that was interrupted. Never rejects.
   */
  readonly resume = async (): Promise<void> => {
    this.reports.flush();
    const interrupted = await this.lookBack();
    if (interrupted) await this.takeInHand(interrupted);
  };

  readonly checkEligibility = (
    payload: NativeUpdatePayload,
    capabilities: InstallCapabilities | null,
  ): Eligibility =>
    evaluateEligibility(payload, {
      versionCode: this.installedVersionCode(capabilities),
      signatureSha256: capabilities?.signatureSha256 ?? null,
      supportedAbis: capabilities?.supportedAbis ?? [],
    });

  private installedVersionCode(capabilities: InstallCapabilities | null): number {
    const build = Number.parseInt(this.platform.build.nativeBuild ?? '', 10);
    return capabilities?.currentVersionCode ?? (Number.isNaN(build) ? -1 : build);
  }

  private async takeInHand(payload: NativeUpdatePayload): Promise<void> {
    const installer = this.findInstaller();
    if (!installer) return log.info('NativeUpdateModule indisponível (APK antigo) — ignorando update nativo');
    if (this.isInHand) return log.info('Update nativo já em andamento — ignorando');
    this.isInHand = true;
    this.unconfirmed = null;
    await guarded(log.error, 'Update nativo interrompido', async () => {
      const method = await this.judge(payload, installer);
      if (method) await this.runDownloadAndInstall(payload, method, installer);
    });
    this.isInHand = false;
  }

  /** Leaves the press to others. */
  private askWhoeverIsThere(): false {
    if (this.unconfirmed && this.owner.canReport) void this.takeInHand(this.unconfirmed);
    return false;
  }

  private findInstaller(): Installer | null {
    const native = guardedSync(log.warn, 'NativeUpdateModule falhou', () =>
      this.platform.nativeServices.find('NativeUpdateModule'),
    );
    return native ? new Installer(native) : null;
  }

  private lookBack(): Promise<NativeUpdatePayload | null> {
    return this.lookingBack.run(async () => {
      const installer = this.findInstaller();
      if (!installer || !this.isToBeResumed || this.isInHand) return null;
      this.isToBeResumed = false;
      return settleLastUpdate(installer, this.pending, this.packages, this.reports);
    });
  }

  /** How to install the package, or null when it isn't to be installed now. */
  private async judge(payload: NativeUpdatePayload, installer: Installer): Promise<InstallMethod | null> {
    const { version, versionCode } = payload;
    const refuse = (ineligibleReason: string) => {
      log.warn('Update nativo recusado', { versionCode, ineligibleReason });
      this.status.setState({ isAvailable: false, ineligibleReason });
      return null;
    };
    const record = await this.pending.readPendingUpdate();
    if (isSameBuildQuarantined(record, payload)) {
      log.error('Update nativo em quarentena — build recusado', { versionCode, attempts: record.attempts });
      this.reports.reportNativeUpdateStatus(
        'failed',
        payload,
        `quarentena in-session: install falhou ${record.attempts}x`,
      );
      return refuse('quarentena: build falhou repetidamente neste device');
    }
    this.status.setState({
      targetVersion: version,
      targetVersionCode: versionCode,
      error: null,
      ineligibleReason: null,
    });
    const capabilities = await installer.getInstallCapabilities();
    if (capabilities) this.status.setState({ capabilities });
    const { eligible, reason } = this.checkEligibility(payload, capabilities);
    if (!eligible) {
      // Servers also offer what the screen has already, and that is no failure.
      if (versionCode > this.installedVersionCode(capabilities)) {
        this.reports.reportNativeUpdateStatus('failed', payload, reason ?? undefined);
      }
      return refuse(reason ?? 'inelegível');
    }
    const method = resolveInstallMethod(payload.installMethod, capabilities?.canSilentInstall ?? false);
    const isSomebodyThere = this.keys.sinceLastPress.isWithin(PRESENCE_MS);
    if (method === 'assisted' && wasAskedLately(record, payload, isSomebodyThere)) {
      this.unconfirmed = payload;
      return refuse('ninguém confirmou há pouco');
    }

    // From here on it is worth another attempt, whatever comes in between.
    await this.pending.savePendingUpdate(payload, 'downloading');
    if (!isReachableForDownload(await getNetworkReachability(this.platform.network))) {
      return this.postpone('offline');
    }
    await this.packages.discard();
    if (!(await this.packages.hasRoomFor(payload))) {
      log.warn('Espaço insuficiente para o update nativo', { sizeBytes: payload.sizeBytes });
      this.reports.reportNativeUpdateStatus('failed', payload, 'espaço insuficiente');
      return this.postpone('espaço insuficiente');
    }
    this.status.setState({ isAvailable: true, method });
    return method;
  }

  private postpone(error: string): null {
    this.resumeLater();
    this.status.setState({ isAvailable: false, error });
    return null;
  }

  private async runDownloadAndInstall(
    payload: NativeUpdatePayload,
    method: InstallMethod,
    installer: Installer,
  ): Promise<void> {
    const lock = this.lock.acquire('native');
    if (!lock.acquired) {
      log.warn('Update nativo adiado — outro fluxo de update ativo', { heldBy: lock.heldBy });
      this.status.setState({ isAvailable: false, ineligibleReason: lock.reason });
      return;
    }
    log.info('Update nativo elegível — iniciando', { versionCode: payload.versionCode, method });
    let failure = { line: 'Falha no download do APK nativo', unknown: 'erro no download' };
    try {
      const path = await this.download(payload);
      failure = { line: 'Falha ao instalar APK nativo', unknown: 'erro na instalação' };
      await this.install(payload, path, method, installer);
    } catch (error) {
      const text = errorText(error) || failure.unknown;
      log.error(failure.line, { versionCode: payload.versionCode, error: text });
      this.status.setState({ isAvailable: false, error: text });
      this.reports.reportNativeUpdateStatus('failed', payload, text);
      await this.packages.discard();
    } finally {
      this.lock.release('native');
    }
  }

  private async download(payload: NativeUpdatePayload): Promise<string> {
    this.reports.reportNativeUpdateStatus('downloading', payload);
    this.status.setState({ isDownloading: true, downloadProgress: 0 });
    try {
      const path = await pausingVideos(this.owner, () =>
        this.packages.downloadApk(payload, (downloadProgress) => this.status.setState({ downloadProgress })),
      );
      this.retries.stop();
      await this.pending.savePendingUpdate(payload, 'downloaded');
      return path;
    } catch (error) {
      // What the line or the server did wrong may go well another time.
      if (error instanceof WrongPackage) {
        await this.pending.bumpInstallAttempt(payload, 'downloading');
      } else this.resumeLater();
      throw error;
    } finally {
      this.status.setState({ isDownloading: false });
    }
  }

  /** The record stays: the next start sees which package runs. */
  private async install(
    payload: NativeUpdatePayload,
    path: string,
    method: InstallMethod,
    installer: Installer,
  ): Promise<void> {
    this.status.setState({ isInstalling: true });
    // The download may have outlasted the lease.
    this.lock.acquire('native');
    // That nobody is there to be asked says nothing about the package.
    const isAttempt = method === 'silent' || this.keys.sinceLastPress.isWithin(PRESENCE_MS);
    if (isAttempt) await this.pending.bumpInstallAttempt(payload, 'installing');
    else await this.pending.savePendingUpdate(payload, 'installing');
    this.reports.reportNativeUpdateStatus('installing', payload);
    this.rest(true);
    try {
      await sleep(PAUSE_MS);
      log.info('Pausa leve p/ install nativo concluída');
      await installer.install(path, method);
    } finally {
      this.rest(false);
      this.status.setState({ isInstalling: false });
    }
    const result = await installer.takeLastResult();
    if (result && !result.isInstalled) throw new Error(result.detail);
  }

  /** With the next connection, or after a while: the package's server can fail while ours is there. */
  private resumeLater(): void {
    this.isToBeResumed = true;
    this.retries.plan();
  }

  private rest(isResting: boolean): void {
    this.owner.setShuttingDown(isResting);
    guardedSync(log.warn, 'Falha ao pausar downloads de mídia', () =>
      this.mediaDownloads.setDownloadsEnabled(!isResting),
    );
  }
}
