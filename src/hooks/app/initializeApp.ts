import { guarded, guardedSync } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { device } from '../../platform';
import { subscribeAppLifecycle } from '../../services/appLifecycle';
import { reportPendingBootBeacons } from '../../services/bootBeaconReporter';
import { classifyAndLogBoot } from '../../services/bootClassifier';
import { continuousLogBatcher } from '../../services/continuousLogBatcher';
import { collectDeviceInfoForBackend } from '../../services/device/deviceInfo';
import { installGlobalErrorHandler } from '../../services/globalErrorHandler';
import { getLogger } from '../../services/logging/getLogger';
import { initLogContext } from '../../services/logging/logContext';
import { mediaCacheService } from '../../services/mediaCacheService';
import { startAppHeartbeat } from '../../services/resilience/appHeartbeat';
import { ensureNativeWatchdog } from '../../services/resilience/nativeHeartbeat';
import {
  clearLastReloadEvent,
  readLastReloadEvent,
  scheduleReloadHistoryClearOnStability,
} from '../../services/safeReload';
import { detectPostReload } from '../../services/updates/postReload';
import { serverClock } from '../../services/serverClock';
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
  await step('Login armazenado', loadLogin);
  await step('Modo de operação', chooseMode);
  mediaCacheService.setDownloadsEnabled(true);
  await step('Reload anterior', detectPostReload);
  await step('TV Store', connectScreen);
  connectWhenTheModeAllows();
  await step('Horário do servidor', serverClock.fetch);
  // A connection starts all the reports. Without one, the log of the outage would be lost.
  void guarded(log.warn, 'Falha ao iniciar envio do log', () => continuousLogBatcher.start());
  log.info('Inicialização completa');
}

async function step(name: string, run: () => Promise<unknown>): Promise<void> {
  const onTimeout = () => log.warn(`Timeout na operação: ${name}`, { timeoutMs: STEP_LIMIT_MS });
  await guarded(log.error, `Falha na inicialização: ${name}`, () =>
    inTime(run(), STEP_LIMIT_MS, undefined, onTimeout),
  );
}

async function loadLogin(): Promise<void> {
  configurePairingHistoryProvider(() => {
    const { authenticated, userId, token } = useTVStore.getState();
    return { authenticated, userId, token };
  });
  const hasLogin = await useTVStore.getState().loadPersistedAuthData();
  log.info(hasLogin ? 'Login carregado' : 'Nenhum login armazenado - iniciando fresh');
}

/** However long the storage takes, a connection follows. */
async function connectScreen(): Promise<void> {
  await useTVStore.getState().initialize(collectDeviceInfoForBackend());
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
  guardedSync(log.warn, 'Falha ao instalar global error handler', installGlobalErrorHandler);
  void ensureNativeWatchdog();
  void tellHowLastRunEnded();
  scheduleReloadHistoryClearOnStability();
  void guarded(log.warn, 'Falha ao registrar boots do nativo', reportPendingBootBeacons);
}

async function tellHowLastRunEnded(): Promise<void> {
  await guarded(log.warn, 'Falha ao classificar boot', classifyAndLogBoot);
  // What the last run has left behind is read by now.
  startAppHeartbeat();
  await guarded(log.warn, 'Falha ao ler telemetria de reload', async () => {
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
