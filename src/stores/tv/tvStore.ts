import { create, type StoreApi } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { tokenLifecycle } from '../../services/auth/tokenLifecycle';
import type { Media } from '../../services/media/Media';
import { fillScreen } from '../../services/screen';
import { createActions } from './actions';
import { requestAndShowCode } from './pairing/pairingCode';
import { screenOf } from './screenOf';
import { selectAuthenticated, selectCurrentMedia, selectMedias } from './selectors';
import { renewSession } from './login/session';
import { initialState, type TVStore } from './state';
import { tvStateOf } from './tvState';

export * from './selectors';

/** The one store of what the screen is, holds and plays. It lives as long as the process. */
export function createTVStore() {
  const store = create<TVStore>()(
    subscribeWithSelector((_set, _get, api) => {
      deriveTvState(api);
      return { ...initialState, ...createActions(api) };
    }),
  );
  fillScreen(screenOf(store));

  // Whoever had the token refreshed: the store must not keep, and hand out again, the one that it replaced.
  tokenLifecycle.onRefreshed((tokens) => renewSession(store, tokens));

  store.subscribe(selectAuthenticated, (isAuthenticated) => {
    if (isAuthenticated) return;
    // Whatever ended the login: there is no playlist to keep up with any more, and a new owner to be found.
    store.getState().stopMediaSyncScheduler();
    void requestAndShowCode(store, 'session.ended');
  });
  return store;
}

/** Every change of the store passes here, whoever makes it. */
function deriveTvState(api: StoreApi<TVStore>): void {
  const write = api.setState.bind(api);
  api.setState = (patch) =>
    write((state) => {
      const changed = { ...state, ...(typeof patch === 'function' ? patch(state) : patch) };
      return { ...changed, tvState: tvStateOf(changed) };
    });
}

export const useTVStore = createTVStore();

/** What is played now: the same list for as long as nothing changes that could be seen. */
export function useMedias(): readonly Media[] {
  return useTVStore(selectMedias);
}

/** The item being shown, or null; the same object for as long as it plays alike. */
export function useCurrentMedia(): Media | null {
  return useTVStore(selectCurrentMedia);
}
