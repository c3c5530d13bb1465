import { failAfter } from '../../lib/failAfter';
import { guarded, guardedSync } from '../../lib/guarded';
import { device } from '../../platform';
import { subscribeAppLifecycle } from '../../services/supervision/appLifecycle';
import { reportPendingBootBeacons } from '../../services/bootBeaconReporter';
import { classifyAndLogBoot } from '../../services/bootClassifier';
import { continuousLogBatcher } from '../../services/continuousLogBatcher';
import { getDeviceCapability } from '../../services/device/deviceCapability';
import { collectDeviceInfoForBackend } from '../../services/device/deviceInfo';
import { installGlobalErrorHandler } from '../../services/globalErrorHandler';
import { getLogger } from '../../services/logging/getLogger';
import { initLogContext } from '../../services/logging/logContext';
import { hydrateMaintenanceMode } from '../../services/deviceControl/maintenanceMode';
import { startAppHeartbeat } from '../../services/supervision/appHeartbeat';
import { ensureNativeWatchdog } from '../../services/supervision/nativeHeartbeat';
import {
  clearLastReloadEvent,
  readLastReloadEvent,
  scheduleReloadHistoryClearOnStability,
} from '../../services/safeReload';
import { serverClock } from '../../services/serverClock';
import { detectPostReload } from '../../services/restart/postReload';
import {
  configurePairingHistoryProvider,
  shouldConnectToBackend,
  useLocalModeStore,
} from '../../stores/localModeStore';
import { useTVStore } from '../../stores/tv/tvStore';

const log = getLogger('initialization');

/** A storage that doesn't answer must not keep the screen from connecting. */
const STEP_LIMIT_MS = 5_000;

/** What a start does, in this order. The playlist comes back from the disk with the login, before any network. */
export async function initializeApp(): Promise<void> {
  log.info('Inicializando TV Store pela primeira vez');
  watchOverRun();
  keepScreenAwake();
  void initLogContext();
  tellCapability();
  await step('loadPersistedAuthData', 'Erro ao carregar auth data persistido (não crítico)', loadLogin);
  await step('hydrate', 'Erro ao carregar modo de operação (não crítico)', chooseMode);
  await step('detectPostReload', 'Erro ao detectar reload anterior (não crítico)', detectPostReload);
  await step('stableInitialize', 'stableInitialize falhou/timeout', connectScreen);
  connectWhenTheModeAllows();
  await step('fetchServerTime', 'Server time sync falhou (não crítico)', serverClock.fetchServerTime);
  // A connection starts all the reports. Without one, the log of the outage would be lost.
  void guarded(log.warn, 'Falha ao iniciar envio do log', () => continuousLogBatcher.start());
  log.info('Inicialização completa');
}

async function step(label: string, failureText: string, run: () => Promise<unknown>): Promise<void> {
  const timeUp = () => {
    log.warn(`Timeout na operação: ${label}`, { timeoutMs: STEP_LIMIT_MS });
    return new Error(`Timeout: ${label} excedeu ${STEP_LIMIT_MS}ms`);
  };
  await guarded(log.error, failureText, () => failAfter(run(), STEP_LIMIT_MS, timeUp));
}

function tellCapability(): void {
  const { tier, totalMemoryBytes, maxDownloadConcurrency, allowPreload } = getDeviceCapability();
  log.info('boot.device_capability', {
    memoryTier: tier,
    totalMemoryMB: totalMemoryBytes && Math.round(totalMemoryBytes / 1024 ** 2),
    maxDownloadConcurrency,
    allowPreload,
  });
}

async function loadLogin(): Promise<void> {
  configurePairingHistoryProvider(() => {
    const { authenticated, userId, token } = useTVStore.getState();
    return { authenticated, userId, token };
  });
  log.info('🔐 PRE-INIT: Carregando auth data persistido ANTES de managers');
  const hasLogin = await useTVStore.getState().loadPersistedAuthData();
  if (hasLogin) log.info('✅ Auth data carregado ANTES de managers - tvId sincronizado');
  else log.debug('Nenhum auth data persistido encontrado - iniciando fresh');
}

/** However long the storage takes, a connection follows. */
async function connectScreen(): Promise<void> {
  await useTVStore.getState().initialize(collectDeviceInfoForBackend());
  log.info('Stage 1: Iniciando conexão APÓS initialize completo');
  useTVStore.getState().connect();
}

/** Nobody else asks for a connection when the screen, already running, is given to an account. */
function connectWhenTheModeAllows(): void {
  let wasAllowed = shouldConnectToBackend();
  useLocalModeStore.subscribe(() => {
    const isAllowed = shouldConnectToBackend();
    if (isAllowed && !wasAllowed) useTVStore.getState().requestReconnect('app_mode_account');
    wasAllowed = isAllowed;
  });
}

/** There is nothing to choose from yet: a new screen pairs with an account. */
async function chooseMode(): Promise<void> {
  await useLocalModeStore.getState().hydrate();
  if (useLocalModeStore.getState().mode === 'unset') useLocalModeStore.setState({ mode: 'account' });
}

/** Each on its own: the screen needs whatever of it works. */
function watchOverRun(): void {
  guardedSync(
    log.warn,
    'Falha ao inicializar camada de resiliência (não-crítico)',
    installGlobalErrorHandler,
  );
  void ensureNativeWatchdog();
  void hydrateMaintenanceMode();
  void tellHowLastRunEnded();
  scheduleReloadHistoryClearOnStability();
  void guarded(log.warn, 'Falha ao registrar boots do nativo', reportPendingBootBeacons);
}

async function tellHowLastRunEnded(): Promise<void> {
  await guarded(log.warn, 'Falha ao classificar boot', classifyAndLogBoot);
  // What the last run has left behind is read by now.
  startAppHeartbeat();
  await guarded(log.warn, 'safeReload.boot_telemetry_read_failed (non-critical)', async () => {
    if (await readLastReloadEvent()) await clearLastReloadEvent();
  });
}

const AWAKE_TAG = 'quenvaris-tv-app';

/** The system can't promise it to an application in the background, and forgets it with a window that it makes anew. */
function keepScreenAwake(): void {
  const ask = async () => {
    await guarded(log.debug, 'Tela não era mantida acesa', () => device.keepAwake.release(AWAKE_TAG));
    await guarded(log.warn, 'Falha ao manter a tela acesa', () => device.keepAwake.acquire(AWAKE_TAG));
  };
  void ask();
  subscribeAppLifecycle(({ phase }) => {
    if (phase === 'foreground') void ask();
  });
}
