import { API_CONFIG } from '../../constants/apiConfig';
import { guarded } from '../../lib/guarded';
import { device, type Files } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { screen, type Screen } from '../screen';
import { evaluateDownloadResponse, md5Equals } from './packageChecks';
import type { NativeUpdatePayload } from './payload';

const log = getLogger('native-update');

/** The whole package came, and isn't the one that was offered. */
export class WrongPackage extends Error {}

/** Brings a package to the disk, in a directory that holds no other. */
export class PackageDownload {
  constructor(
    private readonly files: Files = device.files,
    private readonly owner: Pick<Screen, 'token'> = screen,
    private readonly apiHost = API_CONFIG.host,
  ) {}

  private get directory(): string {
    return `${this.files.cacheDirectory}native-update/`;
  }

  async discard(): Promise<void> {
    await guarded(log.warn, 'Falha ao limpar pacotes baixados', () => this.files.delete(this.directory));
  }

  /** Room for the package and for what the installer makes of it. What can't be told counts as enough. */
  async hasRoomFor({ sizeBytes }: NativeUpdatePayload): Promise<boolean> {
    if (!sizeBytes) return true;
    const free = await guarded(log.warn, 'Espaço livre desconhecido', () => this.files.freeSpace());
    return free === undefined || free > 2 * sizeBytes;
  }

  /** Resolves with the address of the package once it has proved to be the offered one. */
  async downloadApk(payload: NativeUpdatePayload, onProgress: (percent: number) => void): Promise<string> {
    const { url, versionCode, sizeBytes } = payload;
    const { token } = this.owner;
    await this.discard();
    await this.files.makeDirectory(this.directory);
    const to = `${this.directory}update-${versionCode}.apk`;
    const { status, headers } = await this.files.download({
      url,
      to,
      // Nobody else may see the token.
      headers: token && new URL(url).host === this.apiHost ? { Authorization: `Bearer ${token}` } : {},
      onProgress: (written, total) => onProgress(total ? Math.round((100 * written) / total) : 0),
    });
    const file = await this.files.info(to);
    const size = file.exists ? file.size : 0;
    const refusal = evaluateDownloadResponse({ status, contentType: headers['content-type'] ?? null, size });
    if (refusal) throw new Error(rejection(refusal));
    if (sizeBytes && size !== sizeBytes) {
      throw new WrongPackage(
        rejection(`tamanho divergente: baixou ${size}, esperado ${sizeBytes} (truncado/errado)`),
      );
    }
    await this.verify(to, payload);
    return to;
  }

  /** Damage alone is looked for here: the system installs nothing that another key than the player's has signed. */
  private async verify(path: string, { md5, sha256 }: NativeUpdatePayload): Promise<void> {
    if (md5) {
      const file = await this.files.info(path, { md5: true });
      if (!file.exists || !md5Equals(file.md5, md5)) {
        throw new WrongPackage('MD5 do APK não confere — download corrompido/adulterado');
      }
      log.info('APK integrity OK (md5 match)');
    } else log.warn('Payload sem md5 — pulando verificação de integridade local');
    // Null for a package that is too large for the device's memory.
    const digest = sha256 ? await this.files.sha256(path) : null;
    if (digest !== null && digest !== sha256?.trim().toLowerCase()) {
      throw new WrongPackage('SHA-256 do APK não confere — download corrompido/adulterado');
    }
  }
}

function rejection(reason: string): string {
  log.error('Download de APK inválido (rejeitado antes do MD5)', { reason });
  return `APK inválido: ${reason}`;
}
