/** What the screen shows, decided here for everybody: whoever draws it, reports it, or holds a player behind it. */
import type { TVConfigMode } from '../constants/configModes';
import type { Media } from '../services/media/Media';
import { isMediaExpired, isMediaInSchedule } from '../services/media/playability';
import { type AppMode, useLocalModeStore } from './localModeStore';
import { useLocalPlaylistStore } from './localPlaylistStore';
import type { TVStoreState } from './tv/state';
import { useUSBPlaylistStore } from './usbPlaylistStore';

export interface ScreenFacts {
  /** Somebody has put a stick in and chosen what plays from it, and it can be seen. */
  isUSBPlaylistSeen: boolean;
  /** By the dashboard. */
  isLocked: boolean;
  mode: AppMode;
  /** What phones have sent to a screen without an account, and not the menu for it. */
  isLocalPlaying: boolean;
  authenticated: boolean;
  connected: boolean;
  configMode: TVConfigMode;
  activeCount: number;
  rawMedias: readonly Media[];
}

export type View =
  'usb' | 'locked' | 'welcome' | 'local' | 'local_player' | 'pairing' | 'media' | 'price_table' | 'editor';

/** The one view for what the player is now. */
export function chooseScreen(facts: ScreenFacts): View {
  const { isUSBPlaylistSeen, isLocked, mode, authenticated, connected, configMode, activeCount, rawMedias } =
    facts;
  // Over the lock, too: it is for what the account plays.
  if (isUSBPlaylistSeen) return 'usb';
  if (isLocked) return 'locked';
  if (mode === 'unset' && !authenticated) return 'welcome';
  if (mode === 'local') return facts.isLocalPlaying ? 'local_player' : 'local';
  if (!authenticated) return 'pairing';
  if (configMode === 'editor' || configMode === 'price_table') return configMode;
  // A new screen without a playlist says that its pairing has worked.
  return activeCount > 0 || rawMedias.length > 0 || !connected ? 'media' : 'pairing';
}

/** What the shop sees of each: files that somebody has brought, the items of its playlist, a page, or nothing of its own. */
const CONTENT: Readonly<Record<View, 'files' | 'items' | 'page' | null>> = {
  usb: 'files',
  locked: null,
  welcome: null,
  local: null,
  local_player: 'files',
  pairing: null,
  media: 'items',
  price_table: 'page',
  editor: 'page',
};

/** Nothing lies over prices and pictures that nobody has asked for. */
export const showsContent = (view: View): boolean => CONTENT[view] !== null;

/** A table or a designed page plays without naming an item. */
export const showsPage = (view: View): boolean => CONTENT[view] === 'page';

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

/** The stores that `viewOf` reads beside the central one: whoever shows the view hears of changes in them all. */
export const VIEW_STORES = [useLocalModeStore, useLocalPlaylistStore, useUSBPlaylistStore] as const;

/** The view that belongs to a state of the central store. */
export function viewOf(state: TVStoreState): View {
  const { mode, hydrated } = useLocalModeStore.getState();
  return chooseScreen({
    isUSBPlaylistSeen: useUSBPlaylistStore.getState().isPlaylistSeen,
    isLocked: state.isScreenLocked,
    // Until the stored choice is known, nobody is asked for one.
    mode: hydrated ? mode : 'account',
    isLocalPlaying: useLocalPlaylistStore.getState().isPlaying,
    authenticated: state.authenticated,
    connected: state.connected,
    configMode: state.configMode,
    activeCount: state.medias.length,
    rawMedias: state._rawMedias,
  });
}
