export interface PlayerStatus {
  kind: 'offline' | 'loading' | 'waiting';
  icon: string;
  title: string;
  subtitle?: string;
  hint?: string;
  showSpinner: boolean;
  accessibilityLabel: string;
}

const TEXTS: Record<PlayerStatus['kind'], Pick<PlayerStatus, 'icon' | 'title' | 'subtitle' | 'hint'>> = {
  offline: {
    icon: '📡',
    title: 'Reconectando…',
    subtitle: 'Tentando restabelecer conexão automaticamente',
    hint: 'A reprodução continua assim que a conexão voltar',
  },
  loading: { icon: '⏳', title: 'Carregando mídias' },
  waiting: {
    icon: '📺',
    title: 'Aguardando conteúdo',
    subtitle: 'Configure mídias no painel administrativo',
    hint: 'Verificando automaticamente…',
  },
};

/** What a player says that has nothing to play. It waits quietly until a load has taken too long. */
export function derivePlayerStatus({
  isOffline,
  isLoadingMedias,
  hasTimedOut,
}: {
  isOffline: boolean;
  isLoadingMedias: boolean;
  hasTimedOut: boolean;
}): PlayerStatus {
  const kind = isOffline ? 'offline' : isLoadingMedias && !hasTimedOut ? 'loading' : 'waiting';
  const isQuiet = kind === 'waiting' && !hasTimedOut;
  const { hint, ...texts } = TEXTS[kind];
  const shownHint = isQuiet ? undefined : hint;
  return {
    kind,
    ...texts,
    ...(shownHint && { hint: shownHint }),
    showSpinner: !isQuiet,
    accessibilityLabel: [texts.title, texts.subtitle, shownHint].filter(Boolean).join('. '),
  };
}

/** Whether the screen says that it has nothing to play: a list that waits for its hours stays black. */
export function shouldShowEmptyPlaylistState({
  activeMediaCount,
  isAllOutOfSchedule = false,
  isShuttingDown = false,
  isHeld = false,
}: {
  activeMediaCount: number;
  isAllOutOfSchedule?: boolean;
  isShuttingDown?: boolean;
  /** Something else has the screen, as a playlist from a stick does. */
  isHeld?: boolean;
}): boolean {
  return activeMediaCount === 0 && !isAllOutOfSchedule && !isShuttingDown && !isHeld;
}
