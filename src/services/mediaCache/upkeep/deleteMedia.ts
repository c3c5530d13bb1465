import { basename } from '../../../lib/paths';
import { sleep } from '../../../lib/sleep';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import type { CacheRooms } from '../rooms';

const log = getLogger('media-cache');

const RETRY_WAITS_MS = [2_000, 4_000, 8_000];

/**
 * Deletes the file of a media that has left the playlist, once it has left the screen too. What can't go now (another
 * item needs it, or the new playlist has nothing to show in its place) goes with the other unneeded files. Never rejects.
 */
export async function deleteMedia(
  { session, isFileInUse, unneeded }: Pick<CacheRooms, 'session' | 'isFileInUse' | 'unneeded'>,
  { localPath, title }: Media,
): Promise<void> {
  if (!localPath) return;
  const { signal } = session;
  const file = { title, localPath: basename(localPath) };
  for (const delayMs of RETRY_WAITS_MS) {
    if (!isFileInUse(localPath)) break;
    log.debug('Arquivo em uso - agendando retry', { ...file, delayMs });
    await sleep(delayMs);
    if (signal.aborted) return;
  }
  if (isFileInUse(localPath)) {
    log.warn('Delete abortado após max retries', { ...file, retries: RETRY_WAITS_MS.length });
    return;
  }
  await unneeded.delete({ only: new Set([file.localPath]) });
}
