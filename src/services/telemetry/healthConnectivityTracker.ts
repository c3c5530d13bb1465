import { getLogger } from '../logging/getLogger';

const log = getLogger('health-connectivity');

/** Follows the link to the server. Its changes are written to the log; this player doesn't report them yet. */
export class HealthConnectivityTracker {
  private isServerConnected: boolean | null = null;

  setServerConnected(isConnected: boolean): void {
    if (isConnected === this.isServerConnected) return;
    this.isServerConnected = isConnected;
    log.info(isConnected ? 'Servidor conectado' : 'Servidor desconectado');
  }
}

export const healthConnectivityTracker = new HealthConnectivityTracker();
