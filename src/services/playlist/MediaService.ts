import { errorText } from '../../lib/errorText';
import { asRecord } from '../../lib/records';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { HttpError } from '../http/HttpError';
import { httpService, type HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { readMediaFields } from '../media/serverMedia';
import { extensionOf, inferTypeFromUrl } from '../media/urls';

const log = getLogger('media-service');

/** Fetches the playlist of this screen. */
export class MediaService {
  constructor(private readonly http: Pick<HttpService, 'getMediaList'> = httpService) {}

  /** Rejects when the server refuses, fails or doesn't answer: an empty list would clear the screen. */
  async getMedias(): Promise<Media[]> {
    log.info('Buscando mídias do servidor...');
    try {
      const items = await this.http.getMediaList();
      log.info(`${items.length} mídias recebidas do servidor`);
      const medias = items.map(normalizeMedia);
      const active = medias.filter(({ isActive }) => isActive).length;
      log.info(
        `Mídias normalizadas: ${medias.length} total, ${active} ativas, ${medias.length - active} inativas`,
      );
      return medias;
    } catch (error) {
      // A network that is gone is no error of the server's.
      const report = error instanceof HttpError ? log.error : log.warn;
      report(`Erro ao buscar mídias do servidor: ${errorText(error)}`);
      throw error;
    }
  }
}

function normalizeMedia(item: unknown): Media {
  const fields = readMediaFields(item);
  const { title = '', id = title, url, duration, isActive = false } = fields;
  // The file tells better than the server what an item is.
  const type = inferTypeFromUrl(url, fields.mimetype, fields.type);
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
