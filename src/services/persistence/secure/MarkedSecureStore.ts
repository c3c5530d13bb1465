import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { Listeners } from '../../../lib/Listeners';
import { Stopwatch } from '../../../lib/Stopwatch';
import { isNoAnswer, type KeyValueStore, type SecureStore } from '../../../platform';
import type { TaggedLogger } from '../../logging/getLogger';
import { DEVICE_KEYS } from '../storedKeys';

const MARK = DEVICE_KEYS.SECRET_CALL;
/** How many starts leave the key store alone after it has hung, and after a run that ended while somebody waited for it. */
const STARTS_WITHOUT = { hung: 30, unknown: 1 };
/** A large file that is checked or removed keeps it waiting, too. What lasts longer lasts for good. */
const LONGEST_QUEUE_MS = 20_000;

/**
 * The device's key store, for as long as it answers. On cheap boxes it can hang for good, and with it the thread that
 * also reads files and begins films: only a new process plays again. So a mark lies in the key-value store while
 * somebody waits for a secret, and the starts that find it leave the key store alone.
 */
export class MarkedSecureStore implements SecureStore {
  /** Told when the key store has hung, and the next start is warned. */
  readonly loss = new Listeners<[]>((error) =>
    this.log.warn('Falha ao reagir ao cofre sem resposta', { error: errorText(error) }),
  );
  private looking: Promise<void> | null = null;
  private isLost = false;
  private marking: Promise<unknown> | null = null;
  private waiting = 0;

  constructor(
    private readonly store: SecureStore,
    private readonly storage: KeyValueStore,
    private readonly log: TaggedLogger,
  ) {}

  isAvailable(): Promise<boolean> {
    return this.store.isAvailable();
  }

  get(key: string): Promise<string | null> {
    return this.call(() => this.store.get(key));
  }

  set(key: string, value: string): Promise<void> {
    return this.call(() => this.store.set(key, value));
  }

  delete(key: string): Promise<void> {
    return this.call(() => this.store.delete(key));
  }

  private async call<T>(ask: () => Promise<T>): Promise<T> {
    await (this.looking ??= this.lookAtMark());
    if (this.isLost) throw new Error('O cofre de segredos não responde');
    this.waiting += 1;
    try {
      await (this.marking ??= this.mark(STARTS_WITHOUT.unknown));
      return await ask();
    } catch (error) {
      if (isNoAnswer(error)) void this.doubt();
      throw error;
    } finally {
      this.waiting -= 1;
      this.removeMark();
    }
  }

  /** Out of reach from now on, unless it was only kept waiting by others. */
  private async doubt(): Promise<void> {
    if (this.isLost) return;
    this.isLost = true;
    const inDoubt = new Stopwatch();
    inDoubt.start();
    while (inDoubt.isWithin(LONGEST_QUEUE_MS)) {
      if (!(await this.answers())) continue;
      this.isLost = false;
      this.removeMark();
      return;
    }
    await this.mark(STARTS_WITHOUT.hung);
    this.loss.tell();
  }

  private async answers(): Promise<boolean> {
    try {
      await this.store.get(MARK);
      return true;
    } catch (error) {
      return !isNoAnswer(error);
    }
  }

  private async lookAtMark(): Promise<void> {
    const startsLeft = Number(await this.storage.get(MARK).catch(() => null));
    if (!startsLeft) return;
    this.isLost = true;
    this.log.warn('Cofre de segredos sem resposta em outro início - fora de uso', { startsLeft });
    await this.mark(startsLeft - 1);
  }

  /** Once nobody waits any more. */
  private removeMark(): void {
    if (this.waiting > 0 || this.isLost) return;
    this.marking = null;
    void this.mark(0);
  }

  /** Whoever can't be warned is no worse off than before. */
  private async mark(starts: number): Promise<void> {
    await guarded(this.log.warn, 'Falha ao marcar o uso do cofre de segredos', () =>
      starts > 0 ? this.storage.set(MARK, String(starts)) : this.storage.remove(MARK),
    );
  }
}
