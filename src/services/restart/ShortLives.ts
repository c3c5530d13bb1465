import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { InTurn } from '../../lib/InTurn';
import { sleep } from '../../lib/sleep';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

const log = getLogger('boot');

const SHORT_MS = 60_000;
/** The power may flicker. */
const TOLERATED = 2;
const WRITE_LIMIT_MS = 1_000;
const WARY_MS = 600_000;
/** A page tells prices without its pictures, but not for long: it may have been the power. */
const PAGE_WARY_MS = 180_000;
/** Many at once take the most memory. */
const APART_MS = 2_000;

/**
 * Counts the runs in a row that were over within a minute. A picture can end the whole process as soon as it is drawn, and
 * a start that begins with it again would, too.
 */
export class ShortLives {
  private counting: Promise<number> | null = null;
  private readonly life = new Stopwatch();
  private readonly pagePictures = new InTurn();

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
   * Whether pictures that always come at once, such as a stick's, have to wait: they would end each run, and nothing else
   * would ever be seen. Never rejects.
   */
  readonly isWary = async (): Promise<boolean> =>
    (await this.itemsToSkip()) > 0 && this.life.isWithin(WARY_MS);

  /** Settles when a picture of a page may come: at once as a rule, else after a while, and one after the other. */
  readonly awaitPageTurn = async (isWanted: () => boolean): Promise<void> => {
    if ((await this.itemsToSkip()) === 0) return;
    await this.pagePictures.run(async () => {
      if (!isWanted() || !this.life.isWithin(PAGE_WARY_MS + SHORT_MS)) return;
      await sleep(Math.max(PAGE_WARY_MS - this.life.elapsedMs, APART_MS));
    });
  };

  /** On the disk before anything is drawn. */
  private async count(): Promise<number> {
    this.life.start();
    const before = await guarded(log.warn, 'Vidas curtas ilegíveis', async () =>
      Number((await this.storage.get(ACCOUNT_KEYS.SHORT_LIVES)) ?? 0),
    );
    const count = before || 0;
    await guarded(log.warn, 'Vida curta não contada', () =>
      inTime(this.storage.set(ACCOUNT_KEYS.SHORT_LIVES, String(count + 1)), WRITE_LIMIT_MS, undefined),
    );
    // A run that is wary has to live on for a while after its page's pictures have come.
    const forgetMs = count > TOLERATED ? PAGE_WARY_MS + SHORT_MS : SHORT_MS;
    setTimeout(() => {
      void guarded(log.warn, 'Vidas curtas não esquecidas', () =>
        this.storage.remove(ACCOUNT_KEYS.SHORT_LIVES),
      );
    }, forgetMs);
    if (count > TOLERATED) log.warn('Vidas curtas em sequência — começando por outro item', { count });
    return count;
  }
}

export const { itemsToSkip, isWary, awaitPageTurn } = new ShortLives();
