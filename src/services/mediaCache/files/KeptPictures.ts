import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { basename } from '../../../lib/paths';
import { asRecord } from '../../../lib/records';
import { SingleFlight } from '../../../lib/SingleFlight';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { getCurrentTime } from '../../serverClock';

const log = getLogger('media-cache');

const LAYOUT_IMAGES_KEY = 'media_cache_layout_images';
const DAY_MS = 86_400_000;
const KEPT_DAYS = 30;

/** The cached pictures of layouts, which no playlist names, with the day on which each was last asked for. */
export class KeptPictures {
  private days: Map<string, number> | null = null;
  private readonly loading = new SingleFlight<Map<string, number>>();

  constructor(private readonly storage: KeyValueStore) {}

  /** Writes once a day for each picture. Never rejects. */
  async remember(path: string): Promise<void> {
    await guarded(log.warn, 'Erro ao registrar imagem de layout', async () => {
      const days = await this.load();
      const name = basename(path);
      // A television that has just woken may take today for a day of long ago.
      if ((days.get(name) ?? -Infinity) >= today()) return;
      days.set(name, today());
      await this.storage.set(LAYOUT_IMAGES_KEY, JSON.stringify(Object.fromEntries(days)));
    });
  }

  /** The names of the files to keep. Rejects when that can't be told. */
  async names(): Promise<Set<string>> {
    const days = await this.load();
    for (const [name, day] of days) if (day < today() - KEPT_DAYS) days.delete(name);
    return new Set(days.keys());
  }

  async clear(): Promise<void> {
    this.days = new Map();
    await this.storage.remove(LAYOUT_IMAGES_KEY);
  }

  private async load(): Promise<Map<string, number>> {
    return (this.days ??= await this.loading.run(async () =>
      parse(await this.storage.get(LAYOUT_IMAGES_KEY)),
    ));
  }
}

const today = (): number => Math.floor(getCurrentTime() / DAY_MS);

/** Damaged records count as none: layouts ask for their pictures again, but a full disk would stay full for ever. */
function parse(text: string | null): Map<string, number> {
  try {
    const stored = Object.entries(asRecord(JSON.parse(text ?? '{}')));
    return new Map(stored.flatMap(([name, day]) => (typeof day === 'number' ? [[name, day]] : [])));
  } catch (error) {
    log.warn('Registro de imagens de layout ilegível - recomeçando', { error: errorText(error) });
    return new Map();
  }
}
