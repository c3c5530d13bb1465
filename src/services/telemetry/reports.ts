/** All that the screen tells the server of its own accord: started, stopped and forgotten together. */
import { guarded } from '../../lib/guarded';
import { continuousLogBatcher } from '../continuousLogBatcher';
import { deviceTelemetryService } from '../deviceTelemetryService';
import { getLogger } from '../logging/getLogger';
import { resumePendingNativeUpdate } from '../nativeUpdateService';
import { metricsBatcher } from '../metricsBatcher';
import { batchQueueService } from '../queue/batchQueueService';
import { downloadEventQueueService } from '../queue/downloadEventQueueService';
import { healthEventBatcher } from './healthEventBatcher';
import { systemEventBatcher } from './systemEventBatcher';
import type { BatchUploader } from './uploads/BatchUploader';

type Step = () => unknown;

interface Reporter {
  name: string;
  /** Runs at every connection. */
  start: Step;
  startFailure: string;
  /** Ends its timers; what is queued stays stored. */
  stop?: Step;
  /** Forgets what is queued, in memory as in storage. */
  clear?: Step;
}

const log = getLogger('reports');

const uploader = (name: string, batcher: Pick<BatchUploader<never>, 'initialize' | 'destroy' | 'clear'>) => ({
  name,
  start: () => batcher.initialize(),
  startFailure: `Erro ao inicializar ${name} (não-crítico)`,
  stop: () => batcher.destroy(),
  clear: () => batcher.clear(),
});

/** In the order of their start. */
const REPORTERS: readonly Reporter[] = [
  {
    name: 'atualização nativa',
    start: () => void resumePendingNativeUpdate(),
    startFailure: 'Erro ao retomar atualização nativa (não-crítico)',
  },
  {
    name: 'queue de eventos de download',
    start: () => downloadEventQueueService.initialize(),
    startFailure: 'Erro ao inicializar queue de eventos de download (pré-auth)',
    clear: () => downloadEventQueueService.clearQueue(),
  },
  {
    name: 'batchQueueService',
    start: async () => {
      await batchQueueService.initialize();
      batchQueueService.setStreamingMode('idle');
    },
    startFailure: 'Erro ao inicializar batchQueueService (não-crítico)',
    stop: () => batchQueueService.destroy(),
    clear: () => batchQueueService.clear(),
  },
  uploader('metricsBatcher', metricsBatcher),
  uploader('healthEventBatcher', healthEventBatcher),
  uploader('systemEventBatcher', systemEventBatcher),
  {
    name: 'deviceTelemetryService',
    start: () => deviceTelemetryService.start(),
    startFailure: 'Erro ao iniciar deviceTelemetryService (não-crítico)',
    stop: () => deviceTelemetryService.stop(),
    clear: () => deviceTelemetryService.clear(),
  },
  {
    name: 'continuousLogBatcher',
    start: () => continuousLogBatcher.start(),
    startFailure: 'Erro ao iniciar continuousLogBatcher (não-crítico)',
    stop: () => continuousLogBatcher.destroy(),
    clear: () => continuousLogBatcher.clear(),
  },
];

/** To be called at every connection. Never rejects. */
export async function startReports(): Promise<void> {
  for (const { start, startFailure } of REPORTERS) await guarded(log.warn, startFailure, start);
}

/** To be called before the logic restarts. A start or a new report sets them going again. Never rejects. */
export async function stopReports(): Promise<void> {
  for (const { name, stop } of REPORTERS) {
    if (stop) await guarded(log.warn, `Falha ao parar ${name}`, stop);
  }
}

/** What the screen did for its old account must not be reported under the next one. Never rejects. */
export async function clearReports(): Promise<void> {
  for (const { name, clear } of REPORTERS) {
    if (clear) await guarded(log.warn, `Falha ao limpar ${name}`, clear);
  }
}
