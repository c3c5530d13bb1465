/** Selectors whose result stays the same object until something changes that a screen shows. */
import { fileKey } from '../../services/media/downloadState';
import type { Media } from '../../services/media/Media';
import { clampMediaIndex } from './playlist/mediaLists';
import { selectMedias } from './selectors';
import type { TVStore } from './state';

export const selectShownMedias = stable(selectMedias, (a, b) => shownAs(a) === shownAs(b));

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

export const selectShownMedia = stable(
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
