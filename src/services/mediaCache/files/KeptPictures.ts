import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { basename } from '../../../lib/paths';
import { asRecord } from '../../../lib/records';
import { SingleFlight } from '../../../lib/SingleFlight';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { inferTypeFromUrl } from '../../media/urls';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';
import { getCurrentTime } from '../../serverClock';
import { type CacheDirectory, isPart } from './CacheDirectory';

const log = getLogger('media-cache');

const LAYOUT_IMAGES_KEY = ACCOUNT_KEYS.MEDIA_CACHE_LAYOUT_IMAGES;
const DAY_MS = 86_400_000;
const KEPT_DAYS = 30;

/** Null for the pictures of the page that the screen holds: it needs them whatever the date. */
type Days = Map<string, number | null>;

/** The cached pictures of layouts, which no playlist names, with the day on which each was last asked for. */
export class KeptPictures {
  private days: Days | null = null;
  private isStored = false;
  private readonly loading = new SingleFlight<Days>();

  constructor(
    private readonly storage: KeyValueStore,
    private readonly directory: Pick<CacheDirectory, 'names'>,
  ) {}

  /** Writes once a day for each picture. Never rejects. */
  async remember(path: string): Promise<void> {
    await guarded(log.warn, 'Erro ao registrar imagem de layout', async () => {
      const days = await this.load();
      const name = basename(path);
      const day = days.get(name);
      // A television that has just woken may take today for a day of long ago.
      if (day === null || (day !== undefined && day >= today())) return;
      days.set(name, today());
      await this.store(days);
    });
  }

  /** Takes all pictures of the page that the screen holds from now on. Never rejects. */
  async holdForPage(paths: readonly string[]): Promise<void> {
    await guarded(log.warn, 'Erro ao registrar imagens da página', async () => {
      const days = await this.load();
      const held = new Set(paths.map(basename));
      const left = [...days].filter(([name, day]) => day === null && !held.has(name));
      const added = [...held].filter((name) => days.get(name) !== null);
      if (left.length + added.length === 0) return;
      for (const [name] of left) days.set(name, today());
      for (const name of added) days.set(name, null);
      await this.store(days);
    });
  }

  /** The names of the files to keep. Rejects when that can't be told. */
  async names(): Promise<Set<string>> {
    const days = await this.load();
    // Without a record, the next start would take the playlist's pictures for those that an earlier version has left.
    if (!this.isStored) {
      await guarded(log.warn, 'Erro ao registrar imagem de layout', () => this.store(days));
    }
    for (const [name, day] of days) if (day !== null && day < today() - KEPT_DAYS) days.delete(name);
    return new Set(days.keys());
  }

  async clear(): Promise<void> {
    this.days = new Map();
    this.isStored = false;
    await this.storage.remove(LAYOUT_IMAGES_KEY);
  }

  private async store(days: Days): Promise<void> {
    await this.storage.set(LAYOUT_IMAGES_KEY, JSON.stringify(Object.fromEntries(days)));
    this.isStored = true;
  }

  private async load(): Promise<Days> {
    return (this.days ??= await this.loading.run(async () => {
      const text = await this.storage.get(LAYOUT_IMAGES_KEY);
      this.isStored = text !== null;
      return text === null ? this.findFormer() : parse(text);
    }));
  }

  /**
   * The logic before this one kept no record: any picture that it has left may be of a page that the screen still needs,
   * and without a network none would come again.
   */
  private async findFormer(): Promise<Days> {
    const pictures = (await this.directory.names()).filter(
      (name) => inferTypeFromUrl(name) === 'image' && !isPart(name),
    );
    return new Map(pictures.map((name) => [name, today()]));
  }
}

const today = (): number => Math.floor(getCurrentTime() / DAY_MS);

/** Damaged records count as none: layouts ask for their pictures again, but a full disk would stay full for ever. */
function parse(text: string | null): Days {
  try {
    const stored = Object.entries(asRecord(JSON.parse(text ?? '{}')));
    return new Map(
      stored.flatMap(([name, day]) => (typeof day === 'number' || day === null ? [[name, day]] : [])),
    );
  } catch (error) {
    log.warn('Registro de imagens de layout ilegível - recomeçando', { error: errorText(error) });
    return new Map();
  }
}
