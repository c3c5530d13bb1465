import { errorText } from '../../lib/errorText';
import { InTurn } from '../../lib/InTurn';
import { asRecord, isRecord } from '../../lib/records';
import type { Files, KeyValueStore } from '../../platform';
import { LongText } from '../../platform/LongText';
import { getLogger } from '../logging/getLogger';
import { versionOf, withoutFile } from '../media/downloadState';
import type { Media } from '../media/Media';
import { isOnDisk } from '../media/playability';
import { computeSignature } from '../media/signatures';
import { inferTypeFromUrl } from '../media/urls';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { ListCopy } from './ListCopy';

const log = getLogger('media-cache');

const CACHE_KEY = ACCOUNT_KEYS.MEDIA_CACHE_STATE;
const ALL_DOWNLOADED_KEY = ACCOUNT_KEYS.MEDIA_CACHE_ALL_DOWNLOADED;

/** The playlist with what is known of its files, as the screen plays it without a network. */
export class StoredMediaList {
  private readonly text: LongText;
  private readonly turns = new InTurn();
  /** What is stored, as soon as that is known: a television takes long to read and parse it. */
  private known: { text: string; medias: readonly Media[] } | null = null;

  private readonly copy: ListCopy;

  constructor(
    private readonly storage: KeyValueStore,
    files: Files,
  ) {
    this.text = new LongText(CACHE_KEY, storage);
    this.copy = new ListCopy(files);
  }

  /**
   * Empty when none is stored. Null when there is one that can't be read: then nobody knows which files are needed.
   * Never rejects.
   */
  read(): Promise<readonly Media[] | null> {
    return this.turns.run(() => this.load());
  }

  /** Never rejects. Costs no write when the list is the stored one. */
  save(medias: readonly Media[]): Promise<void> {
    return this.turns.run(() => this.store(medias));
  }

  /** Changes the stored list with no other write in between. A list that can't be read stays as it is. */
  change(change: (medias: readonly Media[]) => readonly Media[]): Promise<void> {
    return this.turns.run(async () => {
      const medias = await this.load();
      if (medias) await this.store(change(medias));
    });
  }

  clear(): Promise<void> {
    return this.turns.run(async () => {
      this.known = null;
      const isCopyGone = await this.copy.remove();
      await this.text.remove();
      await this.storage.remove(ALL_DOWNLOADED_KEY);
      // An empty list says that nothing is missing.
      if (!isCopyGone) await this.store([]);
    });
  }

  private async load(): Promise<readonly Media[] | null> {
    if (this.known) return this.known.medias;
    try {
      const text = await this.text.read();
      if (text === null) return await this.recover();
      const { mediaList, lastUpdated, version } = asRecord(JSON.parse(text));
      if (!isStoredList(mediaList)) {
        log.warn('⚠️ Estrutura de cache inválida - retornando lista vazia');
        return null;
      }
      const medias = mediaList.map(withVersion);
      this.known = { text, medias };
      log.debug('Lista de mídia carregada do cache', { count: medias.length, lastUpdated, version });
      return medias;
    } catch (error) {
      // The text stays: as long as it is there, the files of the playlist aren't taken for left-overs.
      log.error('Erro ao carregar lista do cache', { error: errorText(error) });
      return null;
    }
  }

  private async recover(): Promise<readonly Media[]> {
    const text = await this.copy.read();
    if (text === null) return [];
    const { mediaList } = asRecord(JSON.parse(text));
    if (!isStoredList(mediaList)) return [];
    log.warn('Lista de mídia recuperada da cópia em arquivo', { count: mediaList.length });
    // The disk knows better which of them have come since.
    const medias = mediaList.map(withoutFile);
    await this.store(medias);
    return medias;
  }

  private async store(medias: readonly Media[]): Promise<void> {
    const stored = medias.filter(({ id }) => id).map(toStored);
    const list = `{"mediaList":${JSON.stringify(stored)},`;
    if (this.known?.text.startsWith(list)) return;
    const ts = Date.now();
    const text = `${list}"lastUpdated":"${new Date(ts).toISOString()}","version":${ts}}`;
    // Until all of it is written.
    this.known = null;
    try {
      const isComplete = medias.length > 0 && medias.every(isOnDisk);
      // First, so that a power cut leaves no flag for a list that isn't complete.
      if (!isComplete) await this.storage.remove(ALL_DOWNLOADED_KEY);
      await this.text.write(text);
      if (isComplete) {
        const flag = { all: true, signature: computeSignature(medias), ts };
        await this.storage.set(ALL_DOWNLOADED_KEY, JSON.stringify(flag));
        log.debug('Flag ALL_DOWNLOADED marcada');
      }
      this.known = { text, medias: stored };
      this.copy.keep(stored, text);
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

/** The logic before this one didn't store it: its file is the one that the list spoke of. */
const withVersion = (media: Media): Media =>
  isOnDisk(media) ? { downloadVersion: versionOf(media), ...media } : media;

const isStoredList = (value: unknown): value is readonly Media[] =>
  Array.isArray(value) && value.every(isStoredMedia);

export function isStoredMedia(value: unknown): value is Media {
  if (!isRecord(value)) return false;
  const { id, type, title, url } = value;
  return [id, type, title, url ?? ''].every((text) => typeof text === 'string') && url !== null;
}
