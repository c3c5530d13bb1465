import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { tokenLifecycle } from '../../services/auth/tokenLifecycle';
import { fileKey } from '../../services/media/downloadState';
import type { Media } from '../../services/media/Media';
import { fillScreen } from '../../services/screen';
import { createActions } from './actions';
import { createMessageHandlers } from './messages/messageHandlers';
import { clampMediaIndex } from './playlist/mediaLists';
import { requestAndShowCode } from './pairing/pairingCode';
import { screenOf } from './screenOf';
import { selectAuthenticated, selectMedias } from './selectors';
import { renewSession } from './session';
import { initialState, type TVStore } from './state';

export * from './selectors';

/** The one store of what the screen is, holds and plays. It lives as long as the process. */
export function createTVStore() {
  const store = create<TVStore>()(
    subscribeWithSelector((_set, _get, api) => ({
      ...initialState,
      ...createActions(api, createMessageHandlers(api)),
    })),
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

export const useTVStore = createTVStore();

/** The playlist for a screen: the same list object for as long as nothing changes that a screen shows. */
export function useMedias(): readonly Media[] {
  return useTVStore(selectShownMedias);
}

/** The item being shown, or null; the same object for as long as the player would do nothing else with a new one. */
export function useCurrentMedia(): Media | null {
  return useTVStore(selectShownMedia);
}

const selectShownMedias = stable(selectMedias, (a, b) => shownAs(a) === shownAs(b));

function shownAs(medias: readonly Media[]): string {
  return medias
    .map((media) =>
      [
        media.id,
        media.isDownloaded ? 1 : 0,
        fileKey(media),
        media.isActive === true ? 1 : 0,
        media.displayDuration ?? '',
      ].join(':'),
    )
    .join('|');
}

const selectShownMedia = stable(
  ({ medias, currentMediaIndex }: TVStore): Media | null =>
    medias[clampMediaIndex(medias.length, currentMediaIndex)] ?? null,
  (a, b) =>
    a?.id === b?.id &&
    a?.url === b?.url &&
    (a && fileKey(a)) === (b && fileKey(b)) &&
    Boolean(a?.isDownloaded) === Boolean(b?.isDownloaded) &&
    a?.displayDuration === b?.displayDuration,
);

/** A selector that goes on giving the value it gave last until `same` sees a difference. */
function stable<T>(select: (state: TVStore) => T, same: (a: T, b: T) => boolean): (state: TVStore) => T {
  let last: { seen: T; given: T } | null = null;
  return (state) => {
    const seen = select(state);
    // Most updates of the store touch neither: the comparison is for those that do.
    if (last && last.seen === seen) return last.given;
    const given = last && same(last.given, seen) ? last.given : seen;
    last = { seen, given };
    return given;
  };
}
