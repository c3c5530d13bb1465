/** How whoever hears the remote control reaches the update header, wherever that is drawn. */
export interface UpdateBusEvent {
  type: 'requestCheck' | 'showHeader' | 'hideHeader' | 'requestApply';
}

type Handler = (event: UpdateBusEvent) => void;

const MAX_HANDLERS = 20;

export class UpdateEventBus {
  private readonly handlers = new Set<Handler>();

  /** Returns the way to leave. */
  on(handler: Handler): () => void {
    const [oldest] = this.handlers;
    if (oldest && this.handlers.size >= MAX_HANDLERS && !this.handlers.has(handler)) {
      console.warn(`[UpdateBus] MAX_HANDLERS (${MAX_HANDLERS}) atingido — possível leak de listener`);
      this.handlers.delete(oldest);
    }
    this.handlers.add(handler);
    return () => this.off(handler);
  }

  off(handler: Handler): void {
    this.handlers.delete(handler);
  }

  clear(): void {
    this.handlers.clear();
  }

  /** One that fails doesn't keep the others from hearing. */
  emit(event: UpdateBusEvent): void {
    for (const handler of [...this.handlers]) {
      try {
        handler(event);
      } catch {
        // The header is a convenience: its faults are its own.
      }
    }
  }
}

export const updateBus = new UpdateEventBus();
