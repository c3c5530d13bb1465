/** What the screen shows, decided here for everybody: whoever draws it, reports it, or holds a player behind it. */
import type { TVConfigMode } from '../constants/configModes';
import type { Media } from '../services/media/Media';
import { isMediaExpired, isMediaInSchedule } from '../services/media/playability';
import { type AppMode, useLocalModeStore } from './localModeStore';
import type { TVStoreState } from './tv/state';

export interface ScreenFacts {
  /** By the dashboard. */
  isLocked: boolean;
  mode: AppMode;
  authenticated: boolean;
  connected: boolean;
  configMode: TVConfigMode;
  activeCount: number;
  rawMedias: readonly Media[];
}

export type View = 'locked' | 'welcome' | 'local' | 'pairing' | 'media' | 'price_table' | 'editor';

/** The one view for what the player is now. */
export function chooseScreen(facts: ScreenFacts): View {
  const { isLocked, mode, authenticated, connected, configMode, activeCount, rawMedias } = facts;
  if (isLocked) return 'locked';
  if (mode === 'unset' && !authenticated) return 'welcome';
  if (mode === 'local') return 'local';
  if (!authenticated) return 'pairing';
  if (configMode === 'editor' || configMode === 'price_table') return configMode;
  // A new screen without a playlist says that its pairing has worked.
  return activeCount > 0 || rawMedias.length > 0 || !connected ? 'media' : 'pairing';
}

const CONTENT: ReadonlySet<View> = new Set(['media', 'price_table', 'editor']);

/** Nothing lies over prices and pictures that nobody has asked for. */
export const showsContent = (view: View): boolean => CONTENT.has(view);

/** There is a playlist, and none of it is to be seen now. While files are on their way that isn't so. */
export function isAllOutOfSchedule(
  { activeCount, rawMedias }: Pick<ScreenFacts, 'activeCount' | 'rawMedias'>,
  now?: number,
): boolean {
  return (
    activeCount === 0 &&
    rawMedias.length > 0 &&
    rawMedias.every((media) => !isMediaInSchedule(media, now) || isMediaExpired(media, now))
  );
}

/** The view that belongs to a state of the central store. */
export function viewOf(state: TVStoreState): View {
  const { mode, hydrated } = useLocalModeStore.getState();
  return chooseScreen({
    isLocked: state.isScreenLocked,
    // Until the stored choice is known, nobody is asked for one.
    mode: hydrated ? mode : 'account',
    authenticated: state.authenticated,
    connected: state.connected,
    configMode: state.configMode,
    activeCount: state.medias.length,
    rawMedias: state._rawMedias,
  });
}
