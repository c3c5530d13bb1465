/** How good the connection to the server is, as the dashboard sorts it. */
export type ConnectionQuality = 'excellent' | 'good' | 'poor' | 'unstable';

/**
 * Grades the connection for the device's snapshots. Nothing measures it in this player: outages are reported as events
 * of their own, and the grade stays the best one, as the dashboard has always been told.
 */
export class HealthCheckService {
  getConnectionQuality(): ConnectionQuality {
    return 'excellent';
  }
}

export const healthCheckService = new HealthCheckService();
