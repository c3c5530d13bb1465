import { errorText } from '../../lib/errorText';
import { asRecord } from '../../lib/records';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { HttpError } from '../http/HttpError';
import { httpService, type HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService, type MediaCacheService } from '../mediaCacheService';
import type { Media } from '../media/Media';
import { filterActiveMedia } from '../media/playability';
import { readMediaFields } from '../media/serverMedia';
import { extensionOf, inferTypeFromUrl } from '../media/urls';

const log = getLogger('media-service');

/** Only a list of the server's says what the screen is to play; one of the cache's, what it played last. */
export interface FetchedPlaylist {
  origin: 'server' | 'cache';
  medias: Media[];
}

/** Fetches the playlist of this screen. */
export class MediaService {
  constructor(
    private readonly http: Pick<HttpService, 'getMediaList'> = httpService,
    private readonly cache: Pick<MediaCacheService, 'getCachedMediaList'> = mediaCacheService,
  ) {}

  /** Rejects when the server refuses or fails, and when nobody has a list: an empty one would clear the screen. */
  async getMedias(): Promise<FetchedPlaylist> {
    log.info('Buscando mídias do servidor...');
    try {
      const items = await this.http.getMediaList();
      log.info(`${items.length} mídias recebidas do servidor`);
      const medias = items.map(normalizeMedia);
      const active = medias.filter(({ isActive }) => isActive).length;
      log.info(
        `Mídias normalizadas: ${medias.length} total, ${active} ativas, ${medias.length - active} inativas`,
      );
      return { origin: 'server', medias };
    } catch (error) {
      const originalError = errorText(error);
      if (error instanceof HttpError && error.isFromApi) {
        log.error(`Erro ao buscar mídias do servidor: ${originalError}`);
        throw error;
      }
      log.warn('Servidor indisponível - usando cache local como fallback', { originalError });
      const medias = await this.cache.getCachedMediaList();
      if (medias.length === 0) {
        log.error('Falha ao buscar cache local - sem mídias disponíveis', { originalError });
        throw error;
      }
      log.info('Usando mídias em cache (modo offline)', {
        totalCached: medias.length,
        active: filterActiveMedia(medias).length,
      });
      return { origin: 'cache', medias };
    }
  }
}

function normalizeMedia(item: unknown): Media {
  const fields = readMediaFields(item);
  const { title = '', id = title, url, duration, isActive = false } = fields;
  // The file tells better than the server what an item is.
  const type = inferTypeFromUrl(url);
  if (fields.type && fields.type !== type) {
    log.warn('Type mismatch detected - using URL-based type', {
      mediaId: id.slice(0, 8) || 'unknown',
      backendType: fields.type,
      urlBasedType: type,
      urlExtension: url === undefined ? 'no-url' : extensionOf(url) || 'unknown',
    });
  }
  const isDisplayDurationGiven = asRecord(item)['displayDuration'] != null;
  return {
    ...fields,
    id,
    title,
    type,
    ...(!isDisplayDurationGiven && withoutAbsent({ displayDuration: duration })),
    isActive,
  };
}
