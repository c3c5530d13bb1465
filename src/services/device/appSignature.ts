import { device, type NativeServices } from '../../platform';
import { errorText } from '../../lib/errorText';
import { getLogger } from '../logging/getLogger';

const log = getLogger('app-signature');

/** The hash of the certificate that signed the installed package, read once and then known without waiting. */
export class AppSignature {
  private hash: string | null = null;
  private wasAttempted = false;

  constructor(private readonly services: NativeServices = device.nativeServices) {}

  /** Lower-case hex SHA-256, or null where the package can't tell. */
  async primeAppSignature(): Promise<string | null> {
    if (this.wasAttempted) return this.hash;
    this.wasAttempted = true;
    try {
      const updater = this.services.find('NativeUpdateModule');
      if (!updater?.getInstalledSignatureSha256) return null;
      const hash = await updater.getInstalledSignatureSha256();
      this.hash = hash ? hash.toLowerCase() : null;
      log.info('App signature primed', { hasSignature: this.hash !== null });
    } catch (error) {
      log.warn('Failed to prime app signature', { error: errorText(error) });
    }
    return this.hash;
  }

  getAppSignatureSync(): string | null {
    return this.hash;
  }

  resetAppSignatureCache(): void {
    this.hash = null;
    this.wasAttempted = false;
  }
}

export const appSignature = new AppSignature();
