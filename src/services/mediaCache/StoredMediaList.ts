import { errorText } from '../../lib/errorText';
import { InTurn } from '../../lib/InTurn';
import { asRecord, isRecord } from '../../lib/records';
import type { KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { isOnDisk } from '../media/playability';
import { computeSignature } from '../media/signatures';
import { inferTypeFromUrl } from '../media/urls';
import { LongText } from './LongText';

const log = getLogger('media-cache');

const CACHE_KEY = 'media_cache_state';
const ALL_DOWNLOADED_KEY = 'media_cache_all_downloaded';

/** The playlist with what is known of its files, as the screen plays it without a network. */
export class StoredMediaList {
  private readonly text: LongText;
  private readonly turns = new InTurn();
  /** What is stored, as far as it is known. */
  private current: string | null = null;

  constructor(private readonly storage: KeyValueStore) {
    this.text = new LongText(CACHE_KEY, storage);
  }

  /**
   * Empty when none is stored. Null when there is one that can't be read: then nobody knows which files are needed.
   * Never rejects.
   */
  read(): Promise<Media[] | null> {
    return this.turns.run(() => this.load());
  }

  /** Never rejects. Costs no write when the list is the stored one. */
  save(medias: readonly Media[]): Promise<void> {
    return this.turns.run(() => this.store(medias));
  }

  /** Changes the stored list with no other write in between. A list that can't be read stays as it is. */
  change(change: (medias: Media[]) => readonly Media[]): Promise<void> {
    return this.turns.run(async () => {
      const medias = await this.load();
      if (medias) await this.store(change(medias));
    });
  }

  /** The signature of the stored list while every item of it has its file; null otherwise. */
  async allDownloadedSignature(): Promise<string | null> {
    try {
      const { all, signature } = asRecord(JSON.parse((await this.storage.get(ALL_DOWNLOADED_KEY)) ?? 'null'));
      return all === true && typeof signature === 'string' ? signature : null;
    } catch {
      return null;
    }
  }

  async forgetAllDownloaded(): Promise<void> {
    // The next list is written, and the flag with it, even when it is the same.
    this.current = null;
    await this.storage.remove(ALL_DOWNLOADED_KEY);
  }

  clear(): Promise<void> {
    return this.turns.run(async () => {
      await this.text.remove();
      await this.forgetAllDownloaded();
    });
  }

  private async load(): Promise<Media[] | null> {
    try {
      const text = await this.text.read();
      if (text === null) return [];
      const { mediaList, lastUpdated, version } = asRecord(JSON.parse(text));
      if (!Array.isArray(mediaList) || !mediaList.every(isStoredMedia)) {
        log.warn('⚠️ Estrutura de cache inválida - retornando lista vazia');
        return null;
      }
      this.current = text;
      log.debug('Lista de mídia carregada do cache', { count: mediaList.length, lastUpdated, version });
      return mediaList;
    } catch (error) {
      // The text stays: as long as it is there, the files of the playlist aren't taken for left-overs.
      log.error('Erro ao carregar lista do cache', { error: errorText(error) });
      return null;
    }
  }

  private async store(medias: readonly Media[]): Promise<void> {
    const list = `{"mediaList":${JSON.stringify(medias.filter(({ id }) => id).map(toStored))},`;
    if (this.current?.startsWith(list)) return;
    const ts = Date.now();
    const text = `${list}"lastUpdated":"${new Date(ts).toISOString()}","version":${ts}}`;
    try {
      const isComplete = medias.length > 0 && medias.every(isOnDisk);
      // First, so that a power cut leaves no flag for a list that isn't complete.
      if (!isComplete) await this.forgetAllDownloaded();
      await this.text.write(text);
      this.current = text;
      if (!isComplete) return;
      const flag = { all: true, signature: computeSignature(medias), ts };
      await this.storage.set(ALL_DOWNLOADED_KEY, JSON.stringify(flag));
      log.debug('Flag ALL_DOWNLOADED marcada');
    } catch (error) {
      log.error('Erro ao salvar lista no cache', { error: errorText(error) });
    }
  }
}

/** Items come from several messages of the server: one odd field must not make the whole list unreadable. */
function toStored(media: Media): Media {
  const { id, title, url, type } = media;
  const { url: _url, ...rest } = media;
  return {
    ...rest,
    id: String(id),
    title: title == null ? '' : String(title),
    type: typeof type === 'string' ? type : inferTypeFromUrl(url),
    ...(typeof url === 'string' && { url }),
  };
}

function isStoredMedia(value: unknown): value is Media {
  if (!isRecord(value)) return false;
  const { id, type, title, url } = value;
  return [id, type, title, url ?? ''].every((text) => typeof text === 'string') && url !== null;
}
