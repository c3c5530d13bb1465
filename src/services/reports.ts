/** All that the screen tells the server of its own accord: started, stopped and forgotten together. */
import { guarded } from '../lib/guarded';
import { continuousLogBatcher } from './continuousLogBatcher';
import { deviceTelemetryService } from './deviceTelemetryService';
import { getLogger } from './logging/getLogger';
import { resumePendingNativeUpdate } from './nativeUpdateService';
import { metricsBatcher } from './metricsBatcher';
import { batchQueueService } from './queue/batchQueueService';
import { downloadEventQueueService } from './queue/downloadEventQueueService';
import { healthEventBatcher } from './telemetry/healthEventBatcher';
import { systemEventBatcher } from './telemetry/systemEventBatcher';
import type { BatchUploader } from './telemetry/uploads/BatchUploader';

type Step = () => unknown;

interface Reporter {
  name: string;
  /** Runs at every connection. */
  start: Step;
  /** Ends its timers; what is queued stays stored. */
  stop?: Step;
  /** Forgets what is queued, in memory as in storage. */
  clear?: Step;
}

const log = getLogger('reports');

const uploader = (name: string, batcher: Pick<BatchUploader<never>, 'initialize' | 'destroy' | 'clear'>) => ({
  name,
  start: () => batcher.initialize(),
  stop: () => batcher.destroy(),
  clear: () => batcher.clear(),
});

/** In the order of their start. */
const REPORTERS: readonly Reporter[] = [
  { name: 'atualização nativa', start: () => void resumePendingNativeUpdate() },
  {
    name: 'queue de eventos de download',
    start: () => downloadEventQueueService.initialize(),
    clear: () => downloadEventQueueService.clearQueue(),
  },
  {
    name: 'batchQueueService',
    start: async () => {
      await batchQueueService.initialize();
      batchQueueService.setStreamingMode('idle');
    },
    stop: () => batchQueueService.destroy(),
    clear: () => batchQueueService.clear(),
  },
  uploader('metricsBatcher', metricsBatcher),
  uploader('healthEventBatcher', healthEventBatcher),
  uploader('systemEventBatcher', systemEventBatcher),
  {
    name: 'deviceTelemetryService',
    start: () => deviceTelemetryService.start(),
    stop: () => deviceTelemetryService.stop(),
    clear: () => deviceTelemetryService.clear(),
  },
  {
    name: 'continuousLogBatcher',
    start: () => continuousLogBatcher.start(),
    stop: () => continuousLogBatcher.destroy(),
    clear: () => continuousLogBatcher.clear(),
  },
];

/** To be called at every connection. Never rejects. */
export async function startReports(): Promise<void> {
  for (const { name, start } of REPORTERS) {
    await guarded(log.warn, `Erro ao inicializar ${name} (não-crítico)`, start);
  }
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
