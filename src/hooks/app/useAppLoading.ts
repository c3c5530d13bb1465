import { useEffect, useState } from 'react';

import { guarded } from '../../lib/guarded';
import { device } from '../../platform';
import { getLogger } from '../../services/logging/getLogger';
import { mediaCacheService } from '../../services/mediaCacheService';
import { useTVStore } from '../../stores/tv/tvStore';

const log = getLogger('app-loading');

/** For the cached playlist to reach the screen. */
const SPLASH_LIMIT_MS = 6_000;

export interface LoadingState {
  isLoading: boolean;
  loadingMessage: string;
  /** 0 to 100. */
  progress: number;
  cachedCount: number;
}

void guarded(log.warn, 'Erro ao segurar splash screen', () => device.splash.hold());

/** The splash stays until there is something better to show: the cached playlist, or the end of the start-up. */
export function useAppLoading(isInitialized: boolean): LoadingState {
  const hasMedia = useTVStore(({ medias }) => medias.length > 0);
  const [cachedCount, setCachedCount] = useState<number | null>(null);
  const [isTimeUp, setTimeUp] = useState(false);
  const isLoading = !(hasMedia || isInitialized || isTimeUp);

  useEffect(() => {
    void guarded(log.warn, 'Cache check falhou (não crítico)', async () => {
      setCachedCount((await mediaCacheService.getCachedMediaList()).length);
    });
    const timer = setTimeout(() => setTimeUp(true), SPLASH_LIMIT_MS);
    return () => clearTimeout(timer);
  }, []);

  useEffect(() => {
    if (isLoading) return;
    log.info('App carregado com sucesso', { hasMedia, isInitialized, isTimeUp });
    void guarded(log.warn, 'Erro ao ocultar splash screen', () => device.splash.hide());
  }, [isLoading, hasMedia, isInitialized, isTimeUp]);

  return {
    isLoading,
    loadingMessage: loadingMessage(cachedCount),
    progress: cachedCount === null ? 40 : 90,
    cachedCount: cachedCount ?? 0,
  };
}

function loadingMessage(cachedCount: number | null): string {
  if (cachedCount === null) return 'Iniciando Quenvaris...';
  return cachedCount > 0 ? 'Cache pronto!' : 'Finalizando...';
}
