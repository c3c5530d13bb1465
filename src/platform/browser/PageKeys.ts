import type { KeyEvent, TVKeyEventModule } from '../nativeServices';

/** The keyboard's keys as those of a remote control, with Android's codes. */
const KEYS: Readonly<Record<string, { keyName: string; keyCode: number }>> = {
  ArrowUp: { keyName: 'up', keyCode: 19 },
  ArrowDown: { keyName: 'down', keyCode: 20 },
  ArrowLeft: { keyName: 'left', keyCode: 21 },
  ArrowRight: { keyName: 'right', keyCode: 22 },
  Enter: { keyName: 'select', keyCode: 23 },
  Escape: { keyName: 'back', keyCode: 4 },
  F2: { keyName: 'menu', keyCode: 82 },
  F3: { keyName: 'settings', keyCode: 176 },
  F4: { keyName: 'tv_input', keyCode: 178 },
  F6: { keyName: 'guide', keyCode: 172 },
};

const SYSTEM_KEYS = ['settings', 'tv_input', 'guide'];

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
    return Object.values(KEYS).map(({ keyName }) => keyName);
  }

  private block(names: readonly string[]): void {
    this.isBlocking = true;
    names.forEach((name) => this.blocked.add(name));
  }

  private hear(event: KeyboardEvent, action: KeyEvent['action']): void {
    const key = KEYS[event.key];
    if (!key) return;
    const isBlocked = this.isBlocking && this.blocked.has(key.keyName);
    if (isBlocked) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    if (!event.repeat) this.tell({ ...key, action, isBlocked });
  }
}
