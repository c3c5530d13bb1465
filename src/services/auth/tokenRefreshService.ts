import { errorText } from '../../lib/errorText';
import { device, type Network } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { persistenceService, type PersistenceService } from '../persistenceService';
import { tokenLifecycle, type TokenLifecycle } from './tokenLifecycle';

export type RefreshWindow = '7d' | '3d' | '1d';

const log = getLogger('token-refresh');

const DAY_MS = 86_400_000;
const MAX_ATTEMPTS_PER_WINDOW = 3;
const NO_ATTEMPTS: Readonly<Record<RefreshWindow, number>> = { '7d': 0, '3d': 0, '1d': 0 };

/** Renews the tokens days before they expire, in three windows with a few tries each. */
export class TokenRefreshService {
  private attempts = { ...NO_ATTEMPTS };
  /** A check found no network, and waits for its return. */
  private isPending = false;

  constructor(
    private readonly lifecycle: Pick<TokenLifecycle, 'forceRefreshNow'> = tokenLifecycle,
    private readonly persistence: Pick<PersistenceService, 'getAuthData'> = persistenceService,
    private readonly network: Pick<Network, 'read'> = device.network,
  ) {}

  /** Never rejects. */
  async checkAndRefreshToken(): Promise<void> {
    try {
      await this.check();
    } catch (error) {
      log.error('Falha ao renovar token (proativo)', { error: errorText(error) });
    }
  }

  async retryPendingTokenRefresh(): Promise<void> {
    if (!this.isPending) return;
    log.info('Conectividade restaurada — tentando refresh pendente');
    this.isPending = false;
    await this.checkAndRefreshToken();
  }

  resetTokenRefreshState(): void {
    this.attempts = { ...NO_ATTEMPTS };
    this.isPending = false;
  }

  private async check(): Promise<void> {
    const record = await this.persistence.getAuthData();
    if (!record?.token || !record.refreshToken || !record.expiresAt) {
      log.debug('Sem dados suficientes para refresh (refreshToken ou expiresAt ausente)');
      return;
    }
    const reference = record.refreshExpiresAt ?? record.expiresAt;
    const window = refreshWindowOf(Date.parse(reference) - Date.now());
    if (!window || this.attempts[window] >= MAX_ATTEMPTS_PER_WINDOW) {
      log.debug('Nenhuma janela de refresh ativa', { reference });
      return;
    }
    if (!(await this.network.read()).isConnected) {
      log.info('Sem conectividade — marcando refresh pendente', { window });
      this.isPending = true;
      return;
    }

    this.attempts[window] += 1;
    log.info('Tentando refresh proativo (delegando a tokenLifecycle)', {
      window,
      attempt: this.attempts[window],
      maxAttempts: MAX_ATTEMPTS_PER_WINDOW,
      expiresAt: record.expiresAt,
    });
    const outcome = await this.lifecycle.forceRefreshNow();
    if (outcome.kind !== 'refreshed') {
      log.warn('Refresh proativo não produziu novos tokens', { window, ...outcome });
      return;
    }
    this.resetTokenRefreshState();
    log.info('Token renovado com sucesso (proativo)', { window, expiresAt: outcome.expiresAt });
  }
}

export const tokenRefreshService = new TokenRefreshService();

export function refreshWindowOf(remainingMs: number): RefreshWindow | null {
  if (!(remainingMs > 0)) return null;
  if (remainingMs <= DAY_MS) return '1d';
  if (remainingMs <= 3 * DAY_MS) return '3d';
  return remainingMs <= 7 * DAY_MS ? '7d' : null;
}
