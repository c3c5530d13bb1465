import { getLogger } from '../logging/getLogger';
import { type Screen, screen } from '../screen';
import { type PostUpdateGrace, postUpdateGrace } from '../restart/PostUpdateGrace';

const log = getLogger('pairing-polling');

const DELAYS_MS = {
  usual: { reconnect: 30_000, escalate: 60_000 },
  afterUpdate: { reconnect: 120_000, escalate: 300_000 },
};
const HEALTHY_STATES = ['IDLE', 'PLAYING'];

/** Watches that a pairing arrives at a working screen: else it reconnects it, and at last resets it. */
export class StuckStateWatchdog {
  private timers: ReturnType<typeof setTimeout>[] = [];

  constructor(
    private readonly owner: Pick<
      Screen,
      'isAuthenticated' | 'isConnected' | 'activity' | 'requestReconnect' | 'factoryReset'
    > = screen,
    private readonly grace: Pick<PostUpdateGrace, 'isPostOTAGracePeriodActive'> = postUpdateGrace,
  ) {}

  startStuckStateWatchdog(): void {
    this.clearStuckStateWatchdog();
    const delays = this.grace.isPostOTAGracePeriodActive ? DELAYS_MS.afterUpdate : DELAYS_MS.usual;
    log.info('Watchdog de estado preso iniciado', delays);
    this.timers = [
      setTimeout(() => this.reconnectOrRest(), delays.reconnect),
      setTimeout(() => this.escalate(), delays.escalate),
    ];
  }

  clearStuckStateWatchdog(): void {
    this.timers.forEach(clearTimeout);
    this.timers = [];
  }

  private get isStuck(): boolean {
    const { isAuthenticated, activity } = this.owner;
    return isAuthenticated && !HEALTHY_STATES.includes(activity.operationalState);
  }

  private reconnectOrRest(): void {
    if (!this.isStuck) {
      this.clearStuckStateWatchdog();
      return;
    }
    log.warn('Estado preso detectado — solicitando reconexão', this.owner.activity);
    this.reconnect('stuck_state_watchdog');
  }

  private escalate(): void {
    this.clearStuckStateWatchdog();
    if (!this.isStuck) return;
    if (this.grace.isPostOTAGracePeriodActive) {
      log.warn('Escalação do watchdog durante grace period pós-OTA — reconectando em vez de factory reset');
      this.reconnect('stuck_state_watchdog_post_ota_escalation');
    } else if (!this.owner.isConnected) {
      // A reset costs the pairing, and without the server there would be no way to another one.
      log.warn('Escalação do watchdog sem conexão — reconectando em vez de factory reset');
      this.reconnect('stuck_state_watchdog_escalation');
    } else {
      log.error('Ainda preso após escalação — executando factory reset', this.owner.activity);
      void this.owner.factoryReset('stuck_state_escalation');
    }
  }

  /** Opening a connection is what puts the state right, so one that is open has to end first. */
  private reconnect(reason: string): void {
    this.owner.requestReconnect(reason, { forceDisconnect: true });
  }
}

export const stuckStateWatchdog = new StuckStateWatchdog();
