import { Listeners } from '../lib/Listeners';
import { uncaught } from './uncaught';

/** Events with a name each; `Payloads` says what comes with them. */
export class NamedEvents<Payloads> {
  private readonly listeners = new Listeners<[name: keyof Payloads, payload: unknown]>(uncaught);

  on<Name extends keyof Payloads>(name: Name, listener: (payload: Payloads[Name]) => void): () => void {
    return this.listeners.add((emitted, payload) => {
      // `emit` ties the payload to the name.
      if (emitted === name) listener(payload as Payloads[Name]);
    });
  }

  emit<Name extends keyof Payloads>(name: Name, payload: Payloads[Name]): void {
    this.listeners.tell(name, payload);
  }

  clear(): void {
    this.listeners.clear();
  }
}
