import { guarded } from '../../../lib/guarded';
import { SingleFlight } from '../../../lib/SingleFlight';
import { basename } from '../../../lib/paths';
import { asRecord } from '../../../lib/records';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { getCurrentTime } from '../../serverClock';

const log = getLogger('media-cache');

const LAYOUT_IMAGES_KEY = 'media_cache_layout_images';
const DAY_MS = 86_400_000;
const KEPT_DAYS = 30;

/** The cached pictures of layouts, which no playlist names, with the day on which each was last asked for. */
export class LayoutImages {
  private days: Map<string, number> | null = null;
  private readonly loading = new SingleFlight<Map<string, number>>();

  constructor(
    private readonly storage: KeyValueStore,
    private readonly now = getCurrentTime,
  ) {}

  /** Writes once a day for each picture. Never rejects. */
  async remember(path: string): Promise<void> {
    await guarded(log.warn, 'Erro ao registrar imagem de layout', async () => {
      const days = await this.load();
      const today = this.today();
      if (days.get(basename(path)) === today) return;
      days.set(basename(path), today);
      await this.save(days);
    });
  }

  /** The names of the files to keep. Rejects when that can't be told. */
  async names(): Promise<Set<string>> {
    const days = await this.load();
    const oldest = this.today() - KEPT_DAYS;
    const old = [...days].filter(([, day]) => day < oldest);
    for (const [name] of old) days.delete(name);
    if (old.length > 0) await this.save(days);
    return new Set(days.keys());
  }

  async clear(): Promise<void> {
    this.days = new Map();
    await this.storage.remove(LAYOUT_IMAGES_KEY);
  }

  private today(): number {
    return Math.floor(this.now() / DAY_MS);
  }

  private async load(): Promise<Map<string, number>> {
    return (this.days ??= await this.loading.run(async () =>
      parse(await this.storage.get(LAYOUT_IMAGES_KEY)),
    ));
  }

  private save(days: Map<string, number>): Promise<void> {
    return this.storage.set(LAYOUT_IMAGES_KEY, JSON.stringify(Object.fromEntries(days)));
  }
}

function parse(text: string | null): Map<string, number> {
  const stored = Object.entries(asRecord(JSON.parse(text ?? '{}')));
  return new Map(stored.flatMap(([name, day]) => (typeof day === 'number' ? [[name, day]] : [])));
}
