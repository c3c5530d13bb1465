import { failAfter } from '../../lib/failAfter';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { reportPendingBootBeacons } from '../../services/bootBeaconReporter';
import { classifyAndLogBoot } from '../../services/bootClassifier';
import { getDeviceCapability } from '../../services/device/deviceCapability';
import { collectDeviceInfoForBackend } from '../../services/device/deviceInfo';
import { tvIdentityManager } from '../../services/identity/tvIdentityManager';
import { getLogger } from '../../services/logging/getLogger';
import { initLogContext } from '../../services/logging/logContext';
import { hasLocalMedia } from '../../services/localUpload/mediaPersister';
import { batchStorageService } from '../../services/persistence/BatchStorageService';
import { persistenceService } from '../../services/persistenceService';
import { openingPicture } from '../../services/player/OpeningPicture';
import {
  clearLastReloadEvent,
  readLastReloadEvent,
  scheduleReloadHistoryClearOnStability,
} from '../../services/safeReload';
import { serverClock } from '../../services/serverClock';
import { detectPostReload } from '../../services/restart/postReload';
import { configurePairingHistoryProvider, useLocalModeStore } from '../../stores/localModeStore';
import { useTVStore } from '../../stores/tv/tvStore';
import { startGuards, startWorkers } from '../../stores/tv/workers/workers';

const log = getLogger('initialization');

/** A storage that doesn't answer must not keep the screen from connecting. */
const STEP_LIMIT_MS = 5_000;
/** The first picture has the television for itself, but a film that doesn't begin must not keep it from connecting. */
const LONGEST_HEAD_START_MS = 1_000;

export interface StartUp {
  /** The screen has its login again, and what it played last. The network has no part in it. */
  restored: Promise<void>;
  completed: Promise<void>;
}

/** What a start does: the guards first, then all that the first picture needs, and the rest behind that picture. */
export function initializeApp(): StartUp {
  log.info('Inicializando TV Store pela primeira vez');
  void startGuards(useTVStore);
  lookBackAtLastRun();
  const restored = restoreScreen();
  return { restored, completed: restored.then(goOn) };
}

async function restoreScreen(): Promise<void> {
  await step('loadPersistedAuthData', 'Erro ao carregar auth data persistido (não crítico)', loadLogin);
  await step('hydrate', 'Erro ao carregar modo de operação (não crítico)', chooseMode);
  await step('stableInitialize', 'stableInitialize falhou/timeout', () =>
    useTVStore.getState().initialize(collectDeviceInfoForBackend()),
  );
}

async function goOn(): Promise<void> {
  const hasPicture = useTVStore.getState().medias.length > 0;
  if (hasPicture) await inTime(openingPicture.ended, LONGEST_HEAD_START_MS, undefined);
  void initLogContext();
  tellCapability();
  await step('detectPostReload', 'Erro ao detectar reload anterior (não crítico)', async () => {
    // A screen that has just been updated tries harder to get its first playlist.
    if (await detectPostReload()) useTVStore.setState({ _isRecentOTAReload: true });
  });
  log.info('Stage 1: Iniciando conexão APÓS initialize completo');
  useTVStore.getState().connect();
  void tellSettings();
  await step(
    'fetchServerTime',
    '⚠️ Server time sync falhou (não crítico) - usando local time como fallback',
    serverClock.fetchServerTime,
  );
  // Each connection starts them too. Without one, the log of the outage would be lost.
  void startWorkers(useTVStore);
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

/** For the log alone: each store reads its own by itself. */
async function tellSettings(): Promise<void> {
  const { audio, orientation, auth, priceTable } = await batchStorageService.loadAllStoreSettings();
  if (!audio && !orientation && !priceTable) return;
  log.info('Aplicando configurações carregadas em lote', {
    hasAudio: Boolean(audio),
    hasOrientation: Boolean(orientation),
    hasAuth: Boolean(auth),
    hasPriceTable: Boolean(priceTable),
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

/**
 * Only a television that is on for the first time asks what it is for. Any other goes on waiting with its code: nobody
 * may be there to answer.
 */
async function chooseMode(): Promise<void> {
  const isNew = !useTVStore.getState().authenticated && (await tvIdentityManager.peek()) === null;
  await useLocalModeStore.getState().hydrate();
  if (useLocalModeStore.getState().mode !== 'unset') return;
  // What was chosen is lost with the key-value store, which some televisions delete when they can't open it at once.
  const { kind } = await persistenceService.readAuthData();
  const hasMedia = await hasLocalMedia();
  const mode = hasMedia && kind !== 'found' ? 'local' : 'account';
  if (isNew && hasMedia === false) void useLocalModeStore.getState().openChoice();
  else if (kind !== 'unreadable' && hasMedia !== undefined) void useLocalModeStore.getState().setMode(mode);
  // Not for good: the next start may hear more of the disk.
  else useLocalModeStore.setState({ mode });
}

/** Each on its own: the screen needs whatever of it works. */
function lookBackAtLastRun(): void {
  void tellHowLastRunEnded();
  scheduleReloadHistoryClearOnStability();
  void guarded(log.warn, 'Falha ao registrar boots do nativo', reportPendingBootBeacons);
}

async function tellHowLastRunEnded(): Promise<void> {
  await guarded(log.warn, 'Falha ao classificar boot', classifyAndLogBoot);
  await guarded(log.warn, 'safeReload.boot_telemetry_read_failed (non-critical)', async () => {
    if (await readLastReloadEvent()) await clearLastReloadEvent();
  });
}
