/** Everything that lives as long as the player: each starts, rests and forgets through its one row here. */
import { guarded } from '../../../lib/guarded';
import { InTurn } from '../../../lib/InTurn';
import { tokenRefreshServiceLifecycle } from '../../../services/auth/tokenRefreshServiceLifecycle';
import { continuousLogBatcher } from '../../../services/continuousLogBatcher';
import { exitMaintenanceMode, hydrateMaintenanceMode } from '../../../services/deviceControl/maintenanceMode';
import { deviceTelemetryService } from '../../../services/deviceTelemetryService';
import { installGlobalErrorHandler } from '../../../services/globalErrorHandler';
import { healthCheckService } from '../../../services/HealthCheckService';
import { LogBufferService } from '../../../services/logBuffer';
import { storedLayout } from '../../../services/layout/StoredLayout';
import { localUploadTransport } from '../../../services/localUpload/localUploadTransport';
import { getLogger } from '../../../services/logging/getLogger';
import { resetLogSession } from '../../../services/logging/logContext';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { metricsBatcher } from '../../../services/metricsBatcher';
import { resumePendingNativeUpdate } from '../../../services/nativeUpdateService';
import { pairingPolling } from '../../../services/pairing/PairingPolling';
import { stuckStateWatchdog } from '../../../services/pairing/StuckStateWatchdog';
import { batchQueueService } from '../../../services/queue/batchQueueService';
import { downloadEventQueueService } from '../../../services/queue/downloadEventQueueService';
import { radioWorker } from '../../../services/radio/radioWorker';
import { keyStack } from '../../../services/remoteControl/KeyStack';
import { screen } from '../../../services/screen';
import { performOTACleanup } from '../../../services/restart/otaCleanup';
import { scheduledReloadServiceLifecycle } from '../../../services/scheduledReloadServiceLifecycle';
import { configureResilienceSupervisor } from '../../../services/supervision/recovery/configureResilienceSupervisor';
import { configureDegradationSource } from '../../../services/supervision/degradationPolicy';
import {
  backgroundDeadmanSwitch,
  kioskGuard,
  livenessWatchdog,
  screenKeeper,
} from '../../../services/supervision/guards';
import { ensureNativeWatchdog } from '../../../services/supervision/nativeWatchdogBridge';
import { followNetworkStatus } from '../../../services/network/networkStatus';
import { initSafeMode, isSafeModeActive } from '../../../services/supervision/recovery/safeMode';
import { forgetStoredFacts } from '../../../services/persistence/StoredFact';
import { healthEventBatcher } from '../../../services/telemetry/healthEventBatcher';
import { systemEventBatcher } from '../../../services/telemetry/systemEventBatcher';
import type { BatchUploader } from '../../../services/telemetry/uploads/BatchUploader';
import { updateManagerRuntime } from '../../../services/updates/updateManagerRuntime';
import { forgetAudioSettings } from '../../audioStore';
import { useDebugStore } from '../../debugStore';
import { useOrientationStore } from '../../orientationStore';
import { startRemoteInput } from '../../remoteInput/startRemoteInput';
import { useUSBPlaylistStore } from '../../usbPlaylistStore';
import { followAppLifecycle } from './followAppLifecycle';
import { followAppMode } from './followAppMode';
import { followKeyStore } from './followKeyStore';
import { followNetwork } from './followNetwork';
import { forgetMedia } from './forgetMedia';
import { recoverConfigMode } from './recoverConfigMode';
import type { TVStoreApi } from '../state';

const log = getLogger('workers');

type Step = (store: TVStoreApi) => unknown;

interface Worker {
  /** For the log. */
  name: string;
  /** It needs nothing of the screen, and must not wait for what a start has to do. */
  isGuard?: true;
  /** At the start of the logic and at each connection: what runs already is to stay as it is. */
  start?: Step;
  /** Before a restart of the logic. When that doesn't come, the next start sets it going again. */
  rest?: Step;
  /** When the screen leaves its account: nothing of that may be left, in memory or on the disk. */
  forget?: Step;
}

const WORKERS: readonly Worker[] = [
  { name: 'recuperação', isGuard: true, start: once(configureResilienceSupervisor) },
  { name: 'erros não capturados', isGuard: true, start: installGlobalErrorHandler },
  {
    name: 'modo seguro',
    isGuard: true,
    start: once(() => {
      configureDegradationSource(isSafeModeActive);
      return initSafeMode();
    }),
  },
  { name: 'watchdog nativo', isGuard: true, start: once(ensureNativeWatchdog) },
  {
    name: 'janela de manutenção',
    isGuard: true,
    start: once(hydrateMaintenanceMode),
    forget: () => exitMaintenanceMode('account_removed'),
  },
  { ...held('player à frente', kioskGuard), isGuard: true },
  { ...held('player atrás por muito tempo', backgroundDeadmanSwitch), isGuard: true },
  { ...held('lógica congelada', livenessWatchdog), isGuard: true },
  { ...held('tela acesa', screenKeeper), isGuard: true },
  { name: 'controle remoto', isGuard: true, start: once(() => keyStack.start()) },
  { name: 'sequências do controle', isGuard: true, start: once(startRemoteInput) },
  {
    name: 'orientação da tela',
    isGuard: true,
    start: () => useOrientationStore.getState().initializeOrientation(),
  },
  { name: 'ciclo de vida da conexão', isGuard: true, start: once(followAppLifecycle) },
  { name: 'volta da internet', isGuard: true, start: once(followNetwork) },
  { name: 'estado da rede', isGuard: true, start: once(followNetworkStatus) },
  { name: 'cofre de segredos', isGuard: true, start: once(followKeyStore) },
  // It outlives the logic that has started it.
  {
    name: 'servidor de envio',
    isGuard: true,
    start: once(() => localUploadTransport.stopLeftOver()),
  },
  { name: 'modo de operação', start: once(followAppMode) },
  // The disk may be busy, and nobody waits for it.
  { name: 'modo de exibição', start: (store) => void recoverConfigMode(store) },
  held('renovação do token', tokenRefreshServiceLifecycle),
  held('atualizações', updateManagerRuntime),
  held('reinício noturno', scheduledReloadServiceLifecycle),
  {
    name: 'playlist',
    rest: ({ getState }) => {
      mediaCacheService.shutdown();
      getState().stopMediaSyncScheduler();
    },
    forget: forgetMedia,
  },
  {
    name: 'pareamento',
    // It would take the rest for being stuck, and reconnect.
    rest: () => {
      pairingPolling.stopPairingPolling();
      stuckStateWatchdog.clearStuckStateWatchdog();
    },
    forget: () => {
      pairingPolling.stopPairingPolling();
      pairingPolling.clearPairingPermanentStop();
      stuckStateWatchdog.clearStuckStateWatchdog();
    },
  },
  { name: 'valores guardados', forget: forgetStoredFacts },
  { name: 'página desenhada', forget: () => storedLayout.forget() },
  { name: 'áudio', forget: forgetAudioSettings },
  { name: 'rádio', start: radioWorker.start, rest: radioWorker.rest, forget: radioWorker.forget },
  {
    name: 'playlist do pendrive',
    isGuard: true,
    start: () => {
      const usb = useUSBPlaylistStore.getState();
      usb.goOn();
      // Nobody waits for a stick.
      void usb.initialize();
    },
    rest: () => useUSBPlaylistStore.getState().rest(),
    forget: () => useUSBPlaylistStore.getState().forget(),
  },
  // A technician's bar doesn't outlive the night.
  { name: 'barra de depuração', rest: () => useDebugStore.getState().reset() },
  {
    name: 'atualização nativa',
    // What it finds at its first look is told once, and must not be lost with a restart before the next connection.
    start: () => screen.canReport && void resumePendingNativeUpdate(),
  },
  {
    name: 'eventos de download',
    start: () => downloadEventQueueService.initialize(),
    forget: () => downloadEventQueueService.clearQueue(),
  },
  {
    name: 'avisos ao painel',
    start: () => batchQueueService.initialize(),
    rest: () => batchQueueService.destroy(),
    forget: () => batchQueueService.clear(),
  },
  uploader('provas de exibição', metricsBatcher),
  uploader('eventos de saúde', healthEventBatcher),
  uploader('eventos do sistema', systemEventBatcher),
  {
    name: 'telemetria',
    start: () => deviceTelemetryService.start(),
    rest: () => deviceTelemetryService.stop(),
    forget: () => deviceTelemetryService.clear(),
  },
  {
    name: 'log contínuo',
    start: () => continuousLogBatcher.start(),
    rest: () => continuousLogBatcher.destroy(),
    forget: () => continuousLogBatcher.clear(),
  },
  { name: 'saúde da conexão', rest: () => healthCheckService.prepareForOTAReload() },
  { name: 'log ao vivo', forget: forgetLog },
  { name: 'sessão do log', forget: () => resetLogSession() },
];

function uploader(
  name: string,
  batcher: Pick<BatchUploader<never>, 'initialize' | 'destroy' | 'clear'>,
): Worker {
  return {
    name,
    start: () => batcher.initialize(),
    rest: () => batcher.destroy(),
    forget: () => batcher.clear(),
  };
}

/** A manager that runs while somebody holds it, which the player does from its start on. */
function held(name: string, manager: { registerConsumer: () => unknown }): Worker {
  return { name, start: once(() => manager.registerConsumer()) };
}

function once(start: Step): Step {
  let isStarted = false;
  return (store) => {
    if (isStarted) return undefined;
    isStarted = true;
    return start(store);
  };
}

/** The next owner's dashboard must not read what the screen did for this one. */
function forgetLog(): void {
  const buffer = LogBufferService.getInstance();
  buffer.stopStreaming();
  buffer.clearBuffer();
}

const starts = new InTurn();

/** The guards, before anything else is done. Never rejects. */
export function startGuards(store: TVStoreApi): Promise<void> {
  return each('Falha ao iniciar', (worker) => (worker.isGuard ? worker.start : undefined), store);
}

/** Never rejects. Each start counts: some have to tell the server what it would have dropped a moment earlier. */
export function startWorkers(store: TVStoreApi): Promise<void> {
  return starts.run(() => each('Falha ao iniciar', ({ start }) => start, store));
}

/** Never rejects. What is queued stays stored. */
export async function restWorkers(store: TVStoreApi): Promise<void> {
  await performOTACleanup(
    WORKERS.flatMap(({ name, rest }) => (rest ? [[name, () => rest(store)] as const] : [])),
  );
}

/** Never rejects. */
export function forgetAccount(store: TVStoreApi): Promise<void> {
  return each('Falha ao limpar', ({ forget }) => forget, store);
}

/** All at once, since each may have to wait for its own storage, and none for another. */
async function each(
  failureText: string,
  stepOf: (worker: Worker) => Step | undefined,
  store: TVStoreApi,
): Promise<void> {
  await Promise.all(
    WORKERS.map((worker) =>
      guarded(log.warn, `${failureText}: ${worker.name}`, () => stepOf(worker)?.(store)),
    ),
  );
}
