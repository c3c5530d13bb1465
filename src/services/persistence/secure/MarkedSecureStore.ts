import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { Listeners } from '../../../lib/Listeners';
import { isNoAnswer, type KeyValueStore, type SecureStore } from '../../../platform';
import type { TaggedLogger } from '../../logging/getLogger';

/** Not of the "@quenvaris:" family: it tells of the device, whoever owns the screen. */
const MARK = 'quenvaris_secret_call';
/** A power cut may have come between a call and its answer, so the store gets another chance. */
const STARTS_WITHOUT = 30;

/**
 * The device's key store, for as long as it answers. On cheap boxes it can hang for good, and with it the thread that
 * also reads files and begins films: only a new process plays again. So a mark lies in the key-value store while
 * somebody waits for a secret, and the starts that find it leave the key store alone.
 */
export class MarkedSecureStore implements SecureStore {
  /** Told when the key store has left somebody waiting. */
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
      await (this.marking ??= this.mark(STARTS_WITHOUT));
      return await ask();
    } catch (error) {
      if (isNoAnswer(error)) this.giveUp();
      throw error;
    } finally {
      this.waiting -= 1;
      if (this.waiting === 0 && !this.isLost) {
        this.marking = null;
        void this.mark(0);
      }
    }
  }

  private giveUp(): void {
    if (this.isLost) return;
    this.isLost = true;
    this.loss.tell();
  }

  private async lookAtMark(): Promise<void> {
    const startsLeft = Number(await this.storage.get(MARK).catch(() => null));
    if (!startsLeft) return;
    this.isLost = true;
    this.log.warn('Cofre de segredos sem resposta em outro início - fora de uso', { startsLeft });
    await this.mark(startsLeft - 1);
  }

  /** Whoever can't be warned is no worse off than before. */
  private async mark(starts: number): Promise<void> {
    await guarded(this.log.warn, 'Falha ao marcar o uso do cofre de segredos', () =>
      starts > 0 ? this.storage.set(MARK, String(starts)) : this.storage.remove(MARK),
    );
  }
}
