import { useEffect, useState } from 'react';

import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { sleep } from '../../lib/sleep';
import { Stopwatch } from '../../lib/Stopwatch';
import { device } from '../../platform';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { openingPicture } from '../../services/player/OpeningPicture';
import { viewOf } from '../../stores/shownView';
import { selectHasFailedToStart, useTVStore } from '../../stores/tv/tvStore';
import { useEventCallback } from '../useEventCallback';
import { startApp } from './useAppInitialization';

const log = getLogger('app-loading');

const LONGEST_SPLASH_MS = 6_000;
/** A splash that is seen at all must not flash. */
const SHORTEST_SPLASH_MS = { withCache: 200, withoutCache: 500 };

export interface LoadingState {
  isLoading: boolean;
  loadingMessage: string;
  /** 0 to 100. */
  progress: number;
  /** The playlist of the last run. */
  cachedMedias: readonly Media[];
  hasError: boolean;
  errorMessage?: string;
}

type Update = (change: Partial<LoadingState>) => void;

const INITIAL: LoadingState = {
  isLoading: true,
  loadingMessage: 'Iniciando Quenvaris...',
  progress: 0,
  cachedMedias: [],
  hasError: false,
};

/**
 * The splash stays until there is something better to see: the first picture, which goes through `showPicture`, or what the
 * player has to say when what is stored gives it nothing to play.
 */
export function useAppLoading() {
  const [loadingState, setLoadingState] = useState(INITIAL);
  const hasError = useTVStore(selectHasFailedToStart);
  const [picture] = useState(expectPicture);
  const { isLoading } = loadingState;

  useEffect(() => {
    const update: Update = (change) => setLoadingState((state) => ({ ...state, ...change }));
    void startAppLoading(update, picture.isSeen);
  }, [picture]);

  useEffect(() => {
    if (isLoading) return;
    log.info(
      hasPlaylist() ? '✅ ZERO-SPLASH concluído - app pronto!' : '✅ CARREGAMENTO CONCLUÍDO com sucesso!',
    );
    openingPicture.end();
  }, [isLoading]);

  // The player has a splash of its own. The system draws nothing for as long as its one is held, and a film would begin
  // unseen.
  useEffect(() => void hideSplashScreen(), []);

  return {
    loadingState: hasError
      ? { ...loadingState, hasError, errorMessage: 'Erro ao inicializar o app' }
      : loadingState,
    showPicture: useEventCallback(() => {
      picture.tellSeen();
      if (isLoading) setLoadingState({ ...loadingState, isLoading: false });
    }),
  };
}

function expectPicture() {
  let tellSeen = () => {};
  const isSeen = new Promise<void>((resolve) => {
    tellSeen = resolve;
  });
  return { isSeen, tellSeen };
}

async function startAppLoading(update: Update, picture: Promise<void>): Promise<void> {
  log.info('🚀 INICIANDO carregamento simplificado do app');
  try {
    await inTime(load(update, picture), LONGEST_SPLASH_MS, undefined, () =>
      log.warn(`⏰ TIMEOUT: startAppLoading excedeu ${LONGEST_SPLASH_MS}ms - usando fallback`),
    );
  } catch (error) {
    log.error('❌ ERRO CRÍTICO durante carregamento do app', { error: errorText(error) });
    log.warn('🔧 FALLBACK: Finalizando loading mesmo com erro para não travar app');
  }
  update({ isLoading: false });
}

async function load(update: Update, picture: Promise<void>): Promise<void> {
  const running = new Stopwatch();
  running.start();
  const { length: cachedMediasCount } = await loadCachedMedias(update);
  await startApp().restored;
  log.info(`✅ Promises resolvidas - ${cachedMediasCount} mídias em cache`);
  const { elapsedMs: elapsedTime } = running;
  const hasCache = cachedMediasCount > 0;
  log.info('📊 Avaliando condições de splash', { elapsedTime, hasCache, cachedMediasCount });
  if (hasPlaylist()) {
    log.info('🚀 ZERO-SPLASH MODE: Cache pronto, pulando splash!');
    return picture;
  }

  const minDisplayTime = hasCache ? SHORTEST_SPLASH_MS.withCache : SHORTEST_SPLASH_MS.withoutCache;
  const needsWait = elapsedTime < minDisplayTime;
  log.info('⏰ Aplicando tempo mínimo de splash', { minDisplayTime, elapsedTime, needsWait });
  if (!needsWait) return undefined;
  update({ loadingMessage: hasCache ? 'Cache pronto!' : 'Finalizando...', progress: 100 });
  return sleep(minDisplayTime - elapsedTime);
}

/** The screen has a playlist to show, and nothing that goes before it. */
function hasPlaylist(): boolean {
  const tv = useTVStore.getState();
  return tv.medias.length > 0 && viewOf(tv) === 'media';
}

async function loadCachedMedias(update: Update): Promise<readonly Media[]> {
  update({ loadingMessage: 'Verificando mídias em cache...', progress: 40 });
  log.info('Carregando mídias do cache local');
  const cachedMedias = await mediaCacheService.getCachedMediaList();
  const count = cachedMedias.length;
  log.info(`Cache carregado: ${count} mídias encontradas`);
  if (count === 0) {
    update({ loadingMessage: 'Nenhuma mídia em cache encontrada', progress: 60 });
    log.info('Nenhuma mídia em cache - carregamento normal');
    return cachedMedias;
  }
  const downloaded = cachedMedias.filter(({ isDownloaded }) => isDownloaded).length;
  update({ loadingMessage: `${count} mídias em cache (${downloaded} baixadas)`, progress: 90, cachedMedias });
  log.info('Cache otimizado: Medias prontas para exibição', {
    totalCachedMedias: count,
    downloadedMedias: downloaded,
  });
  return cachedMedias;
}

async function hideSplashScreen(): Promise<void> {
  await guarded(log.warn, 'Erro ao ocultar splash screen', async () => {
    await device.splash.hide();
    log.info('Splash screen ocultado');
  });
}
