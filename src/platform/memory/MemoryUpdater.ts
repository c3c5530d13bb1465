import { Listeners } from '../../lib/Listeners';
import type { PendingUpdate, UpdateCheck, UpdateFetch, UpdateManifest, Updater } from '../updater';
import { uncaught } from '../uncaught';
import type { Thread } from './Thread';

export class MemoryUpdater implements Updater {
  isEnabled = true;
  isEmbeddedLaunch = true;
  channel: string | null = 'production';
  runtimeVersion: string | null = '1.0.0';
  updateId: string | null = null;
  manifest: UpdateManifest | null = null;
  /** The update that the server offers. */
  offer: UpdateManifest | null = null;
  /** The server names its offer, and doesn't hand it out yet. */
  isWithheld = false;
  /** The newest update on the disk, with which the next process begins. */
  downloaded: UpdateManifest | null = null;
  /** Where its calls begin. */
  thread?: Thread;
  /** How often the player was started anew. */
  reloads = 0;
  pending: PendingUpdate = { isAvailable: false, isPending: false };
  private readonly listeners = new Listeners<[PendingUpdate]>(uncaught);

  async check(): Promise<UpdateCheck> {
    await this.thread?.run(() => undefined);
    if (!this.offer || this.offer.id === this.updateId) return { isAvailable: false };
    const { isPending, available } = this.pending;
    // What was downloaded stays what a restart brings.
    this.change({ isPending, isAvailable: true, available: (isPending && available) || this.offer });
    return { isAvailable: true, manifest: this.offer };
  }

  async fetch(): Promise<UpdateFetch> {
    await this.thread?.run(() => undefined);
    if (!this.offer || this.isWithheld || this.offer.id === this.updateId) {
      this.change({ ...this.pending, isPending: false });
      return { isNew: false };
    }
    this.downloaded = this.offer;
    this.change({ isAvailable: true, isPending: true, available: this.offer });
    return { isNew: true, manifest: this.offer };
  }

  async reload(): Promise<void> {
    this.reloads += 1;
  }

  /** The same package in a new process. */
  restart(): MemoryUpdater {
    const { isEnabled, channel, runtimeVersion, offer, isWithheld, downloaded } = this;
    const running = downloaded
      ? { updateId: downloaded.id ?? null, manifest: downloaded, isEmbeddedLaunch: false }
      : { updateId: this.updateId, manifest: this.manifest, isEmbeddedLaunch: this.isEmbeddedLaunch };
    const facts = { isEnabled, channel, runtimeVersion, offer, isWithheld, downloaded };
    return Object.assign(new MemoryUpdater(), facts, running);
  }

  subscribe(listener: (pending: PendingUpdate) => void): () => void {
    return this.listeners.add(listener);
  }

  private change(pending: PendingUpdate): void {
    this.pending = pending;
    this.listeners.tell(pending);
  }
}
