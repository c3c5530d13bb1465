import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('update-coordinator');

/** What can restart or replace the application's logic. */
export type UpdateFlow = 'native' | 'ota' | 'scheduled_reload';

/** The lease bounds how long a flow that got stuck can keep the others out. */
const FLOWS: Readonly<Record<UpdateFlow, { priority: number; leaseMs: number }>> = {
  native: { priority: 3, leaseMs: 600_000 },
  ota: { priority: 2, leaseMs: 300_000 },
  scheduled_reload: { priority: 1, leaseMs: 60_000 },
};

interface UpdateLease {
  flow: UpdateFlow;
  since: number;
}

export type UpdateLockResult = { acquired: true } | { acquired: false; heldBy: UpdateFlow; reason: string };

/** Lets one flow at a time restart or replace the logic; one of higher priority takes the lock over. */
export class UpdateCoordinator {
  private lease: UpdateLease | null = null;

  readonly acquire = (flow: UpdateFlow): UpdateLockResult => {
    const holder = this.holder();
    if (holder === flow) {
      this.grant(flow);
      return { acquired: true };
    }
    if (holder && FLOWS[flow].priority <= FLOWS[holder].priority) {
      log.info('lock recusado — outro fluxo ativo', { flow, heldBy: holder });
      return { acquired: false, heldBy: holder, reason: `update '${holder}' já em andamento` };
    }
    this.grant(flow);
    log.info('lock adquirido', { flow });
    if (holder) log.warn('lock preemptado por fluxo de maior prioridade', { flow, preempted: holder });
    return { acquired: true };
  };

  /** Does nothing for a flow that no longer holds the lock. */
  readonly release = (flow: UpdateFlow): void => {
    if (this.lease?.flow !== flow) return;
    log.info('lock liberado', { flow });
    this.lease = null;
  };

  readonly isHeld = (): boolean => this.holder() !== null;

  readonly holder = (): UpdateFlow | null => {
    const { lease } = this;
    if (!lease) return null;
    const heldForMs = uptimeMs() - lease.since;
    if (heldForMs < FLOWS[lease.flow].leaseMs) return lease.flow;
    log.warn('lock expirado (lease TTL) — liberando para self-healing', { flow: lease.flow, heldForMs });
    this.lease = null;
    return null;
  };

  private grant(flow: UpdateFlow): void {
    this.lease = { flow, since: uptimeMs() };
  }
}

const updateCoordinator = new UpdateCoordinator();

export const {
  acquire: acquireUpdateLock,
  release: releaseUpdateLock,
  holder: activeUpdateFlow,
  isHeld: isAnyUpdateActive,
} = updateCoordinator;
