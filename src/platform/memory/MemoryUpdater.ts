import { Listeners } from '../../lib/Listeners';
import type { PendingUpdate, UpdateCheck, UpdateManifest, Updater } from '../updater';
import { uncaught } from '../uncaught';

export class MemoryUpdater implements Updater {
  isEnabled = true;
  isEmbeddedLaunch = true;
  channel: string | null = 'production';
  runtimeVersion: string | null = '1.0.0';
  updateId: string | null = null;
  manifest: UpdateManifest | null = null;
  /** The update that the server offers. */
  offer: UpdateManifest | null = null;
  /** How often the logic was started anew. */
  reloads = 0;
  pending: PendingUpdate = { isAvailable: false, isPending: false };
  private readonly listeners = new Listeners<[PendingUpdate]>(uncaught);

  async check(): Promise<UpdateCheck> {
    if (!this.offer) return { isAvailable: false };
    this.change({ ...this.pending, isAvailable: true, available: this.offer });
    return { isAvailable: true, manifest: this.offer };
  }

  async fetch(): Promise<{ isNew: boolean }> {
    if (!this.offer || this.pending.isPending) return { isNew: false };
    this.change({ isAvailable: true, isPending: true, available: this.offer });
    return { isNew: true };
  }

  async reload(): Promise<void> {
    this.reloads += 1;
  }

  subscribe(listener: (pending: PendingUpdate) => void): () => void {
    return this.listeners.add(listener);
  }

  private change(pending: PendingUpdate): void {
    this.pending = pending;
    this.listeners.tell(pending);
  }
}
