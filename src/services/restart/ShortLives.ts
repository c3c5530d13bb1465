import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('boot');

const KEY = '@quenvaris:short_lives';
const SHORT_MS = 60_000;
/** The power may flicker. */
const TOLERATED = 2;
const WRITE_LIMIT_MS = 1_000;
const WARY_MS = 600_000;

/**
 * Counts the runs in a row that were over within a minute. A picture can end the whole process as soon as it is drawn, and
 * a start that begins with it again would, too.
 */
export class ShortLives {
  private counting: Promise<number> | null = null;
  private readonly life = new Stopwatch();

  constructor(private readonly storage: KeyValueStore = device.storage) {}

  /**
   * How many items this run passes over at its beginning: none as a rule. After too many short lives it is one, twice, and
   * then two, twice: the last item may have ended the process before its place was stored. Never rejects.
   */
  readonly itemsToSkip = async (): Promise<number> => {
    this.counting ??= this.count();
    const tooMany = (await this.counting) - TOLERATED;
    if (tooMany <= 0) return 0;
    return Math.ceil(tooMany / 2) % 2 === 1 ? 1 : 2;
  };

  /**
   * Whether pictures that always come at once, such as a page's or a stick's, have to wait: they would end each run, and
   * nothing else would ever be seen. Never rejects.
   */
  readonly isWary = async (): Promise<boolean> =>
    (await this.itemsToSkip()) > 0 && this.life.isWithin(WARY_MS);

  /** On the disk before anything is drawn. */
  private async count(): Promise<number> {
    this.life.start();
    const before = await guarded(log.warn, 'Vidas curtas ilegíveis', async () =>
      Number((await this.storage.get(KEY)) ?? 0),
    );
    const count = before || 0;
    await guarded(log.warn, 'Vida curta não contada', () =>
      inTime(this.storage.set(KEY, String(count + 1)), WRITE_LIMIT_MS, undefined),
    );
    setTimeout(() => {
      void guarded(log.warn, 'Vidas curtas não esquecidas', () => this.storage.remove(KEY));
    }, SHORT_MS);
    if (count > TOLERATED) log.warn('Vidas curtas em sequência — começando por outro item', { count });
    return count;
  }
}

export const { itemsToSkip, isWary } = new ShortLives();
