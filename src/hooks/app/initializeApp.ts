import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { reportPendingBootBeacons } from '../../services/bootBeaconReporter';
import { classifyAndLogBoot } from '../../services/bootClassifier';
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
  void watchOverRun();
  void initLogContext();
  await step('Login armazenado', loadLogin);
  await step('Modo de operação', chooseMode);
  mediaCacheService.setDownloadsEnabled(true);
  await step('Reload anterior', detectPostReload);
  await step('TV Store', connectScreen);
  connectWhenTheModeAllows();
  await step('Horário do servidor', serverClock.fetch);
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
async function watchOverRun(): Promise<void> {
  installGlobalErrorHandler();
  await guarded(log.warn, 'Falha ao classificar boot', classifyAndLogBoot);
  // They tell how the last run has ended, and are read by now.
  startAppHeartbeat();
  await guarded(log.warn, 'Falha ao ler telemetria de reload', async () => {
    if (await readLastReloadEvent()) await clearLastReloadEvent();
  });
  scheduleReloadHistoryClearOnStability();
  await ensureNativeWatchdog();
  await reportPendingBootBeacons().catch((error: unknown) =>
    log.warn('Falha ao registrar boots do nativo', { error: errorText(error) }),
  );
}
