import { vi } from 'vitest';

import { connectInProcess } from '../../../../simulator/service/inProcess';
import { StandIn } from '../../../../simulator/service/StandIn';
import { createMemoryDevice } from '../../../platform/memory';
import type { TVStore } from '../state';
import type { createTVStore } from '../tvStore';

/**
 * A television with the whole player on it, and its server in the same process. It lives on the test's fake clock.
 * Every start loads the player anew, as a new process does, and finds what the device has stored.
 */
export class Television {
  /** How far the screen's clock is ahead of the server's. */
  clockErrorMs = 0;
  readonly server = new StandIn(() => Date.now() - this.clockErrorMs);
  device = createMemoryDevice();
  private store: ReturnType<typeof createTVStore> | null = null;

  get state(): TVStore {
    if (!this.store) throw new Error('The television is off');
    return this.store.getState();
  }

  async start(): Promise<void> {
    const { device } = this;
    connectInProcess(device, this.server);
    vi.resetModules();
    vi.doMock('../../../platform/current', () => ({ current: device }));
    const { useTVStore } = await import('../tvStore');
    const { initializeApp } = await import('../../../hooks/app/initializeApp');
    this.store = useTVStore;
    void initializeApp();
    await this.pass(10_000);
  }

  /** Without warning, as when somebody pulls the plug. */
  async restart(): Promise<void> {
    this.server.drop();
    await this.pass(0);
    const now = Date.now();
    // Which also sets the clock back to where the test began.
    vi.clearAllTimers();
    vi.setSystemTime(now);
    const { isReachable } = this.device.server;
    this.device = this.device.restart();
    this.device.server.isReachable = isReachable;
    await this.start();
  }

  /** What the server has heard of this type, the newest last. */
  heard(type: string) {
    return this.server.notebook.notes
      .filter(({ direction, message }) => direction === 'received' && message.type === type)
      .map(({ message }) => message);
  }

  /** Whoever types the code that the screen shows becomes its owner. */
  get showsGoodCode(): boolean {
    const { pairingCode } = this.state;
    return this.server.screens
      .all()
      .some(({ code }) => code !== null && code.value === pairingCode && code.expiresAt > this.server.now());
  }

  /** The owner types the code that the screen shows. */
  async pair(): Promise<void> {
    const { pairingCode } = this.state;
    if (!this.server.pair(pairingCode)) throw new Error(`The server doesn't know the code "${pairingCode}"`);
    await this.pass(1000);
  }

  loseNetwork(): void {
    this.device.server.isReachable = false;
    this.server.drop();
  }

  findNetwork(): void {
    this.device.server.isReachable = true;
  }

  /** Everything that the device has stored, in one text. */
  get memory(): string {
    const { storage, secureStorage, files } = this.device;
    const texts = (directory: string): string[] =>
      files.disk.list(directory).flatMap((name) => {
        const path = `${directory}/${name}`;
        const file = files.disk.find(path);
        return file ? [Buffer.from(file.bytes).toString()] : texts(path);
      });
    return [...storage.entries.values(), ...secureStorage.entries.values(), ...texts('file:///data')].join(
      '\n',
    );
  }

  pass(ms: number): Promise<unknown> {
    return vi.advanceTimersByTimeAsync(ms);
  }
}
