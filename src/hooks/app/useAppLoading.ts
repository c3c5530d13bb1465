import { useEffect, useState } from 'react';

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
    const hasPlaylist = useTVStore.getState().medias.length > 0;
    log.info(
      hasPlaylist
        ? '🚀 ZERO-SPLASH MODE: Cache pronto, pulando splash!'
        : '✅ CARREGAMENTO CONCLUÍDO com sucesso!',
    );
    openingPicture.end();
    void hideSplashScreen();
  }, [isLoading]);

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
  await guarded(log.error, '❌ ERRO CRÍTICO durante carregamento do app', () =>
    inTime(load(update, picture), LONGEST_SPLASH_MS, undefined, () =>
      log.warn(`⏰ TIMEOUT: startAppLoading excedeu ${LONGEST_SPLASH_MS}ms - usando fallback`),
    ),
  );
  update({ isLoading: false });
}

async function load(update: Update, picture: Promise<void>): Promise<void> {
  const running = new Stopwatch();
  running.start();
  update({ loadingMessage: 'Verificando mídias em cache...', progress: 40 });
  const hasCache = await lookIntoCache(update);
  await startApp().restored;
  const tv = useTVStore.getState();
  if (tv.medias.length > 0 && viewOf(tv) === 'media') return picture;

  const { withCache, withoutCache } = SHORTEST_SPLASH_MS;
  const leftMs = (hasCache ? withCache : withoutCache) - running.elapsedMs;
  if (leftMs <= 0) return undefined;
  update({ loadingMessage: hasCache ? 'Cache pronto!' : 'Finalizando...', progress: 100 });
  return sleep(leftMs);
}

async function lookIntoCache(update: Update): Promise<boolean> {
  const cachedMedias = await mediaCacheService.getCachedMediaList();
  const count = cachedMedias.length;
  log.info(`Cache carregado: ${count} mídias encontradas`);
  const downloaded = cachedMedias.filter(({ isDownloaded }) => isDownloaded).length;
  update(
    count > 0
      ? { loadingMessage: `${count} mídias em cache (${downloaded} baixadas)`, progress: 90, cachedMedias }
      : { loadingMessage: 'Nenhuma mídia em cache encontrada', progress: 60 },
  );
  return count > 0;
}

async function hideSplashScreen(): Promise<void> {
  await guarded(log.warn, 'Erro ao ocultar splash screen', async () => {
    await device.splash.hide();
    log.info('Splash screen ocultado');
  });
}
