import type { KeyEvent, TVKeyEventModule } from '../nativeServices';
import { KNOWN_KEYS, remoteKeyOf, SYSTEM_KEYS } from './keyboard';

/** The remote control's keys before the page sees them; a blocked one goes no further. */
export class PageKeys implements TVKeyEventModule {
  private isBlocking = false;
  private readonly blocked = new Set<string>();

  constructor(private readonly tell: (event: KeyEvent) => void) {
    window.addEventListener('keydown', (event) => this.hear(event, 'down'), { capture: true });
    window.addEventListener('keyup', (event) => this.hear(event, 'up'), { capture: true });
  }

  async enableBlocking(): Promise<void> {
    this.isBlocking = true;
  }

  async disableBlocking(): Promise<void> {
    this.isBlocking = false;
  }

  async isBlockingEnabled(): Promise<boolean> {
    return this.isBlocking;
  }

  async blockKey(name: string): Promise<void> {
    this.block([name]);
  }

  async unblockKey(name: string): Promise<void> {
    this.blocked.delete(name);
  }

  async blockSystemSettings(): Promise<void> {
    this.block(SYSTEM_KEYS);
  }

  async unblockSystemSettings(): Promise<void> {
    SYSTEM_KEYS.forEach((name) => this.blocked.delete(name));
  }

  async clearBlockedKeys(): Promise<void> {
    this.blocked.clear();
  }

  async getBlockedKeys(): Promise<string[]> {
    return [...this.blocked];
  }

  async getKnownKeys(): Promise<string[]> {
    return [...KNOWN_KEYS];
  }

  private block(names: readonly string[]): void {
    this.isBlocking = true;
    names.forEach((name) => this.blocked.add(name));
  }

  private hear(event: KeyboardEvent, action: KeyEvent['action']): void {
    const key = remoteKeyOf(event);
    if (!key) return;
    const isBlocked = this.isBlocking && this.blocked.has(key.keyName);
    if (isBlocked) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    if (!event.repeat) this.tell({ ...key, action, isBlocked });
  }
}
