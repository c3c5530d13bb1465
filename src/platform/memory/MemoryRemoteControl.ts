/*
 * Passes a pressed key straight on to the subscribed listeners. No key is kept here, so `press`
 * has no state to reset.
 */
import { Listeners } from '../../lib/Listeners';
import type { RemoteControl, RemoteKey } from '../application';
import { uncaught } from '../uncaught';

export class MemoryRemoteControl implements RemoteControl {
  private readonly listeners = new Listeners<[RemoteKey]>(uncaught);

  subscribe(listener: (key: RemoteKey) => void): () => void {
    return this.listeners.add(listener);
  }

  press(key: RemoteKey): void {
    this.listeners.tell(key);
  }
}
