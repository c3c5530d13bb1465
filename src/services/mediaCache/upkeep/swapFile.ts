/*
 * Looks a media up in the stored list, downloads its file by force and records the result. Each
 * step depends on the one before: without a finished download the list stays as it is, and the old
 * file is only up for deletion once the list names the new one.
 */
import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../logging/getLogger';
import { preserveDownloadState } from '../../media/downloadState';
import type { CacheRooms } from '../rooms';

const log = getLogger('media-cache');

/**
 * Fetches the file of a stored media anew; the old one stays until the new one is whole. Gives whether it came. Never
 * rejects.
 */
export async function swapFile(
  { storedList, downloader, unneeded }: CacheRooms,
  mediaId: string,
  newUrl?: string,
): Promise<boolean> {
  log.info('Invalidando cache de mídia específica', { mediaId });
  try {
    const media = (await storedList.read())?.find(({ id }) => id === mediaId);
    if (!media) {
      log.warn('Mídia não encontrada no cache para invalidação', { mediaId });
      return false;
    }
    // An empty newUrl is passed over like a missing one.
    const url = newUrl || media.url;
    if (!url) {
      log.warn('SafeSwap: URL indisponível, mantendo arquivo atual e abortando invalidação', { mediaId });
      return false;
    }
    const replaced = await downloader.downloadMedia({ ...media, url }, { isForced: true });
    if (!replaced.isDownloaded) {
      log.error('SafeSwap falhou - preservando arquivo atual', { mediaId, swapErr: 'not downloaded' });
      return false;
    }
    // The URL is stored together with the file state, so that the entry doesn't pair a new file
    // with its former address.
    await storedList.change((medias) =>
      medias.map((each) => (each.id === mediaId ? { ...preserveDownloadState(each, replaced), url } : each)),
    );
    // Zero is normal here, for instance when the new file has taken the old one's path.
    if ((await unneeded.delete()) > 0) log.info('SafeSwap: arquivo antigo removido', { mediaId });
    log.info('SafeSwap concluído com sucesso', { mediaId });
    return true;
  } catch (error) {
    log.error('SafeSwap falhou - preservando arquivo atual', { mediaId, swapErr: errorText(error) });
    return false;
  }
}
