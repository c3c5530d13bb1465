import { HeldManager } from '../../lib/HeldManager';
import { device, type Network } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { tokenRefreshService, type TokenRefreshService } from './tokenRefreshService';

const log = getLogger('token-refresh');

const HOUR_MS = 3_600_000;
const INTERVAL_HOURS = 6;

/** Has the tokens' age checked from time to time, for as long as somebody holds it. */
export class TokenRefreshServiceLifecycle {
  private readonly manager = new HeldManager(
    () => this.start(),
    () => this.stop(),
  );
  private interval: ReturnType<typeof setInterval> | undefined;
  private unsubscribe = () => {};

  constructor(
    private readonly service: Pick<
      TokenRefreshService,
      'checkAndRefreshToken' | 'retryPendingTokenRefresh' | 'resetTokenRefreshState'
    > = tokenRefreshService,
    private readonly network: Pick<Network, 'subscribe'> = device.network,
  ) {}

  /** Returns the release. */
  registerConsumer(): () => void {
    return this.manager.registerConsumer();
  }

  /** Before the application's logic reloads. */
  stopManagerForOTA(): void {
    this.manager.stopForAll();
    this.service.resetTokenRefreshState();
    log.info('[TOKEN-REFRESH] Manager parado para OTA');
  }

  private start(): void {
    const check = () => void this.service.checkAndRefreshToken();
    check();
    this.interval = setInterval(check, INTERVAL_HOURS * HOUR_MS);
    this.unsubscribe = this.network.subscribe(({ isConnected }) => {
      if (isConnected) void this.service.retryPendingTokenRefresh();
    });
    log.info('[TOKEN-REFRESH] Manager iniciado', { intervalHours: INTERVAL_HOURS });
  }

  private stop(): void {
    clearInterval(this.interval);
    this.unsubscribe();
    log.info('[TOKEN-REFRESH] Manager parado');
  }
}

export const tokenRefreshServiceLifecycle = new TokenRefreshServiceLifecycle();
