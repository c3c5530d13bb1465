/** Playlists as owners leave them: short, empty, with the same item twice, and with items that are never to be seen. */
import {
  MEDIA_ADDRESS,
  samplePlaylist,
  type Playlist,
  type PlaylistItem,
} from '../../../../simulator/service/media/playlists';

/** What keeps an item from the screen for good. */
const REASONS: readonly ((now: number) => Partial<PlaylistItem>)[] = [
  (now) => ({ scheduleEnd: new Date(now - HOUR).toISOString() }),
  (now) => ({ scheduleStart: new Date(now + 9000 * HOUR).toISOString() }),
  (now) => ({ expiresAt: new Date(now - 1).toISOString() }),
  () => ({ isActive: false }),
  () => ({ status: 'processing' }),
  () => ({ url: `${MEDIA_ADDRESS}nunca-enviado.jpg` }),
  () => ({ url: '' }),
];

const HOUR = 3_600_000;
const MOST_ITEMS = 4;

/** `roll` gives numbers in [0, 1), `now` is the server's time. Every item lasts as long as the television's films. */
export function oddPlaylist(roll: () => number, now: number, seconds: number): Playlist {
  const one = <T>(values: readonly T[]) => values[Math.floor(roll() * values.length)];
  return Array.from({ length: Math.floor(roll() * (MOST_ITEMS + 1)) }, () => one(samplePlaylist())).flatMap(
    (sample, order) => {
      if (!sample) return [];
      const item = {
        ...sample,
        order,
        displayDuration: seconds,
        ...(sample.type === 'video' && { duration: seconds }),
      };
      if (roll() > 0.25) return [item];
      // One id stands for one file, however often it comes.
      return [{ ...item, id: `${item.id}-nunca-${order}`, isNeverSeen: true, ...one(REASONS)?.(now) }];
    },
  );
}

export const seenOf = (playlist: Playlist) => playlist.filter((item) => !item['isNeverSeen']);
