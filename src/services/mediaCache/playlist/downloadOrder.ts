import type { Media } from '../../media/Media';
import { isMediaExpired, isMediaInSchedule, isOnDisk } from '../../media/playability';

const SHOWN_SOON = [0, 1, 2];
/** Of a file whose size nobody has told. */
const USUAL_BYTES = { text: 0, image: 2e6, video: 50e6 };

/**
 * The items of a playlist in the order in which they are needed. While the screen has nothing to show, that is the one
 * that comes soonest; later it's the item on the screen and the two after it. A long film comes last: a small television
 * fetches one file at a time, and on a weak line all others would wait for hours.
 */
export function inDownloadOrder(medias: readonly Media[], now: number, currentIndex = -1): Media[] {
  const isDue = (media: Media) => isMediaInSchedule(media, now) && !isMediaExpired(media, now);
  if (!medias.some((media) => isOnDisk(media) && isDue(media))) {
    const later = new Set(medias.filter((media) => !isDue(media)));
    const bySize = [...medias].sort((a, b) => expectedBytes(a) - expectedBytes(b));
    return [...bySize.filter((media) => !later.has(media)), ...bySize.filter((media) => later.has(media))];
  }
  const soon = currentIndex < 0 ? [] : SHOWN_SOON.map((step) => (currentIndex + step) % medias.length);
  const isSoon = (_: Media, index: number) => soon.includes(index);
  const wanted = [...medias.filter(isSoon), ...medias.filter((media, index) => !isSoon(media, index))];
  const isLong = (media: Media) => expectedBytes(media) > USUAL_BYTES.video;
  return [...wanted.filter((media) => !isLong(media)), ...wanted.filter(isLong)];
}

const expectedBytes = ({ metadata, size, type }: Media): number =>
  metadata?.optimization?.optimizedSize || size || USUAL_BYTES[type];
