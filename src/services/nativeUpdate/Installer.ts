import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { sleep } from '../../lib/sleep';
import type { InstallCapabilities, NativeUpdateModule } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { appLifecycle, SYSTEM_QUESTION_MS, type AppLifecycleManager } from '../supervision/appLifecycle';
import type { InstallMethod } from './payload';

const log = getLogger('native-update');

const ANSWER_LIMIT_MS = 10_000;
/** A silent installation ends this process within that time, or not at all; an installer may also never answer. */
const INSTALL_LIMIT_MS = 15_000;

/** The installer of the application's package, of which every call ends. */
export class Installer {
  constructor(
    private readonly native: NativeUpdateModule,
    private readonly lifecycle: Pick<
      AppLifecycleManager,
      'markIntentionalSystemActivity' | 'clearIntentionalSystemActivity'
    > = appLifecycle,
  ) {}

  async getInstallCapabilities(): Promise<InstallCapabilities | null> {
    const capabilities = await this.ask('Failed to get install capabilities', () =>
      this.native.getInstallCapabilities(),
    );
    return capabilities ?? null;
  }

  /** What the system has answered since the process that asked is gone; it is told once. */
  async takeLastResult(): Promise<{ isInstalled: boolean; detail: string } | null> {
    const result = await this.ask('getLastInstallResult lançou (ignorado)', async () =>
      this.native.getLastInstallResult?.(),
    );
    if (!result) return null;
    await this.ask('clearLastInstallResult falhou (ignorado)', async () =>
      this.native.clearLastInstallResult?.(),
    );
    const { status, message } = result;
    const isInstalled = Number(status) === 0;
    if (isInstalled) log.info('Silent install: STATUS_SUCCESS confirmado pelo receiver');
    else log.error('Silent install: FALHA terminal do PackageInstaller', { status, message });
    return { isInstalled, detail: `package_installer_status_${status}: ${message}` };
  }

  /** Rejects when the installation didn't start. When it resolves, this process has survived it. */
  async install(path: string, method: InstallMethod): Promise<void> {
    const isSilent = method === 'silent';
    const timeUp = sleep(INSTALL_LIMIT_MS);
    // The system's question lies over the player until somebody has answered it.
    if (!isSilent) this.lifecycle.markIntentionalSystemActivity(SYSTEM_QUESTION_MS);
    try {
      const result = await Promise.race([this.native.installApk(toFsPath(path), isSilent), timeUp]);
      log.info('Resposta do installApk', { result, isSilent });
    } catch (error) {
      if (!isSilent) this.lifecycle.clearIntentionalSystemActivity();
      throw error;
    }
    if (!isSilent) return;
    await timeUp;
    log.warn(
      'Silent install: app ainda vivo após a folga — SO não reiniciou; restaurando player (install será reavaliado no próximo boot/oferta)',
    );
  }

  private ask<T>(failureText: string, call: () => Promise<T>): Promise<T | undefined> {
    return guarded(log.warn, failureText, () => inTime(call(), ANSWER_LIMIT_MS, undefined));
  }
}

/** The native side takes no addresses. */
function toFsPath(uri: string): string {
  return uri.startsWith('file://') ? decodeURIComponent(uri.slice('file://'.length)) : uri;
}
