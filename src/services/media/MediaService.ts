/*
 * Turns the server's playlist items into complete media records, and decides what a failed fetch
 * means for the token and the screen. A fetch first makes sure that the HTTP client has the token,
 * then normalizes each item. A failure is sorted by its text: a lost network leads to the stored
 * list, a refused token is cleared here and in the client, and what remains is thrown with a
 * prefix. The token is held twice, here and in the client, so both have to change together.
 */
import { errorText } from '../../lib/errorText';
import { asRecord } from '../../lib/records';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { httpService, type HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService, type MediaCacheService } from '../mediaCacheService';
import type { Media } from './Media';
import { isMediaPlayable } from './playability';
import { readMediaFields } from './serverMedia';
import { extractUrlPath, inferTypeFromUrl } from './urls';

const log = getLogger('media-service');

/** Parts of what a failure says when the server wasn't reached, or not in time. */
const NETWORK_FAILURES = [
  'network request failed',
  'fetch',
  'timeout',
  'connection',
  'aborted',
  'aborterror',
  'circuit breaker open',
];

/** Fetches the playlist of this screen, with the token that it shares with the HTTP client. */
export class MediaService {
  private authToken: string | null = null;

  /**
   * Only the picked methods are used, so a plain object with getCachedMediaList will do as the
   * cache.
   */
  constructor(
    private readonly http: Pick<
      HttpService,
      'getMediaList' | 'setAuthToken' | 'getAuthTokenInfo'
    > = httpService,
    private readonly cache: Pick<MediaCacheService, 'getCachedMediaList'> = mediaCacheService,
  ) {}

  setAuthToken(token: string | null): void {
    // Has to be read before the next line overwrites the token.
    const wasAuthenticated = Boolean(this.authToken);
    this.authToken = token;
    this.http.setAuthToken(token);
    // The log gets the token's length, not its text.
    log.info(`Token ${token ? 'configurado' : 'removido'}`, {
      wasAuthenticated,
      nowAuthenticated: Boolean(token),
      tokenLength: token?.length ?? 0,
    });
  }

  /** The stored playlist when the server can't be reached; rejects when there is none. Empty without a token. */
  async getMedias(): Promise<Media[]> {
    log.info('Buscando mídias do servidor...');
    // Kept for the whole call, since setAuthToken may run while the request is awaited. The error
    // path compares this copy with the current token.
    const token = this.authToken;
    if (!token) {
      log.warn('Sem token de autenticação - impossível buscar mídias do servidor');
      return [];
    }
    this.shareToken(token);
    try {
      const items = await this.http.getMediaList();
      log.info(`${items.length} mídias recebidas do servidor`);
      // Inside the try as well, so an error thrown here takes the same way as a failed request.
      const medias = items.map(normalizeMedia);
      const active = medias.filter(({ isActive }) => isActive).length;
      log.info(
        `Mídias normalizadas: ${medias.length} total, ${active} ativas, ${medias.length - active} inativas`,
      );
      return medias;
    } catch (error) {
      return await this.recover(errorText(error), token);
    }
  }

  /** The HTTP client gives up a token that was refused, also when the refusal was the server's trouble. */
  private shareToken(token: string): void {
    // Asks only whether the client has a token, not whether it is the same one.
    if (this.http.getAuthTokenInfo().hasToken) return;
    log.error('⚠️ DESSINCRONIZAÇÃO DETECTADA: MediaService tem token mas httpService não!', {
      mediaServiceHasToken: true,
      httpServiceHasToken: false,
      mediaServiceTokenLength: token.length,
    });
    this.http.setAuthToken(token);
    log.info('Token ressincronizado com httpService automaticamente');
  }

  /**
   * Returns only with stored medias; each other way out throws. The order of the tests matters: a
   * 403 that says 'Token type not allowed' would also match the pattern for refused tokens below,
   * and the token would be lost. The phrases are in lower case, hence the lowered copy, while the
   * errors carry the message as it came.
   */
  private async recover(message: string, usedToken: string): Promise<Media[]> {
    const text = message.toLowerCase();
    if (NETWORK_FAILURES.some((failure) => text.includes(failure))) {
      const medias = await this.getStoredMedias(message);
      // Taken for the server's answer, an empty list would clear a screen that has only lost its network.
      if (medias.length > 0) return medias;
    } else if (text.includes('token type not allowed')) {
      log.warn(
        '403: tipo de token não permitido neste endpoint. Mantendo token e ignorando atualização de mídias.',
      );
    } else if (/^http 40[13]\b|unauthorized|unauthenticated/.test(text)) {
      // The refusal of an old token says nothing about the one that has replaced it meanwhile.
      if (this.authToken === usedToken) this.dropToken(message);
      // Thrown even when a newer token was kept, because this request has failed all the same.
      throw new Error(`Falha de autenticação na sincronização de mídias: ${message}`);
    }
    // Reached by a lost network with nothing stored, by a token type that isn't allowed, and by
    // failures that match no test, such as HTTP 500.
    log.error(`Erro ao buscar mídias do servidor: ${message}`);
    throw new Error(`Falha na sincronização de mídias: ${message}`);
  }

  /**
   * Clears both holders. Until setAuthToken brings another token, getMedias then returns an empty
   * list without a request.
   */
  private dropToken(originalError: string): void {
    log.warn('Erro de autenticação detectado - limpando token', { errorType: 'auth', originalError });
    this.authToken = null;
    this.http.setAuthToken(null);
    log.info('Token limpo de MediaService E httpService após erro de autenticação');
  }

  /**
   * Doesn't pass on a failure of the cache: it becomes an empty list, which makes the caller throw
   * with the server's message instead of the cache's.
   */
  private async getStoredMedias(originalError: string): Promise<Media[]> {
    log.warn('Servidor indisponível - usando cache local como fallback', {
      errorType: 'network',
      originalError,
    });
    try {
      const stored = await this.cache.getCachedMediaList();
      const medias = stored.filter(isMediaPlayable);
      log.info('Usando mídias em cache (modo offline)', {
        totalCached: stored.length,
        active: medias.length,
        filtered: stored.length - medias.length,
      });
      return medias;
    } catch (error) {
      log.error('Falha ao buscar cache local - sem mídias disponíveis', {
        cacheError: errorText(error),
        originalError,
      });
      return [];
    }
  }
}

/**
 * Accepts whatever the server put into the list, since readMediaFields has already dropped the
 * fields it couldn't read.
 */
function normalizeMedia(item: unknown): Media {
  const fields = readMediaFields(item);
  // The title has to come before the id, whose default it is: an item with only the title 'Clip'
  // gets the id 'Clip', and one with neither gets two empty texts.
  const { title = '', id = title, url, duration, isActive = false } = fields;
  // The address decides the type, even against the server's own word; a difference is only logged.
  const type = inferTypeFromUrl(url);
  if (fields.type && fields.type !== type) {
    log.warn('Type mismatch detected - using URL-based type', {
      mediaId: id.slice(0, 8) || 'unknown',
      backendType: fields.type,
      urlBasedType: type,
      urlExtension: url ? (/\.(\w+)$/.exec(extractUrlPath(url))?.[1]?.toLowerCase() ?? 'unknown') : 'no-url',
    });
  }
  // Looks at the raw item, because `fields` no longer shows whether a value was missing or
  // unreadable. With duration 15, a null displayDuration becomes 15, but 'x' leaves it out.
  const isDisplayDurationGiven = asRecord(item)['displayDuration'] != null;
  // The spread comes first, so that the values worked out above replace those read from the item.
  return {
    ...fields,
    id,
    title,
    type,
    ...(!isDisplayDurationGiven && withoutAbsent({ displayDuration: duration })),
    isActive,
  };
}
