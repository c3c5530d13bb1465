import { getLogger } from '../../logging/getLogger';
import { hasRightFile, indexById, preserveDownloadState, withoutFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import type { CacheDirectory } from '../files/CacheDirectory';

const log = getLogger('media-cache');

export interface MediaListChanges {
  toDownload: Media[];
  /** Of the former list. Their files go by themselves once the new list has its own. */
  toDelete: Media[];
  toKeep: Media[];
  /** The new list with what is known of its files. */
  processedList: Media[];
}

/** What a new list asks of the disk that the former one has left. Changes nothing. */
export async function compareMediaLists(
  medias: readonly Media[],
  former: readonly Media[],
  directory: Pick<CacheDirectory, 'holds'>,
): Promise<MediaListChanges> {
  log.debug('Comparando listas de mídia', { newCount: medias.length, oldCount: former.length });
  const wanted = medias.filter(({ id }) => id);
  if (wanted.length < medias.length) log.warn('Mídia sem id na lista — item ignorado');
  const earlier = indexById(former);
  const items = await Promise.all(
    [...indexById(wanted).values()].map(async (media) => {
      const known = earlier.get(media.id);
      const kept = known && !hasOtherContent(media, known) ? preserveDownloadState(media, known) : null;
      const isThere = kept && hasRightFile(kept) && (await directory.holds(kept.localPath ?? ''));
      return isThere ? kept : withoutFile(media);
    }),
  );
  const processed = indexById(items);
  const changes = {
    toDownload: items.filter(({ isDownloaded }) => !isDownloaded),
    toDelete: former.filter(({ id }) => !processed.has(id)),
    toKeep: items.filter(({ isDownloaded }) => isDownloaded),
    processedList: wanted.map((media) => preserveDownloadState(media, processed.get(media.id) ?? media)),
  };
  log.info('Resultado da comparação', {
    toDownload: changes.toDownload.length,
    toDelete: changes.toDelete.length,
    toKeep: changes.toKeep.length,
  });
  return changes;
}

/** The server has made the file anew without another version. */
function hasOtherContent(media: Media, known: Media): boolean {
  const [md5, before] = [media, known].map(({ metadata }) => metadata?.optimization?.md5);
  return Boolean(md5 && before) && md5 !== before;
}
