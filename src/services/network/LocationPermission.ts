import { errorText } from '../../lib/errorText';
import { device, type PermissionAnswer, type Permissions } from '../../platform';
import { getLogger } from '../logging/getLogger';
import {
  clearIntentionalSystemActivity,
  isForeground,
  markIntentionalSystemActivity,
  SYSTEM_QUESTION_MS,
} from '../supervision/appLifecycle';

const log = getLogger('network-config-service');

export type LocationPermissionStatus = PermissionAnswer | 'unavailable';

const RATIONALE = {
  title: 'Permissao de Localizacao',
  message:
    'O app precisa de acesso a localizacao para buscar redes WiFi disponiveis. Esta e uma exigencia do Android para funcionalidades de WiFi.',
  buttonNeutral: 'Perguntar Depois',
  buttonNegative: 'Nao Permitir',
  buttonPositive: 'Permitir',
};

/** Android tells which networks are near only to whom it would tell where the device is. */
export class LocationPermission {
  private questions = 0;

  constructor(private readonly permissions: Permissions = device.permissions) {}

  /** The system's question lies in front of the player, or is about to. */
  get isAsking(): boolean {
    return this.questions > 0;
  }

  async check(): Promise<LocationPermissionStatus> {
    try {
      return (await this.permissions.hasFineLocation()) ? 'granted' : 'denied';
    } catch (error) {
      log.error('Error checking location permission', { error: errorText(error) });
      return 'unavailable';
    }
  }

  async request(): Promise<LocationPermissionStatus> {
    markIntentionalSystemActivity(SYSTEM_QUESTION_MS);
    this.questions += 1;
    try {
      return await this.permissions.requestFineLocation(RATIONALE);
    } catch (error) {
      log.error('Error requesting location permission', { error: errorText(error) });
      return 'unavailable';
    } finally {
      this.questions -= 1;
      // Refused for good, the system doesn't even ask.
      if (isForeground()) clearIntentionalSystemActivity();
    }
  }

  async ensure(): Promise<boolean> {
    const status = await this.check();
    if (status === 'unavailable') log.warn('Location permission unavailable on this platform');
    return status === 'granted' || (status === 'denied' && (await this.request()) === 'granted');
  }
}
