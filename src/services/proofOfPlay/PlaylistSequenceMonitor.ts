export interface SequenceViolation {
  startedId: string;
  expectedId: string;
  detail: string;
}

/** Notices an item that starts before its turn. Skips ahead, wraps and new orders are nobody's fault. */
export class PlaylistSequenceMonitor {
  private lastStartedId: string | null = null;
  private lastOrder: string | null = null;

  observe({ startedId, order }: { startedId: string; order: readonly string[] }): SequenceViolation | null {
    const signature = order.join('|');
    const at = order.indexOf(startedId);
    const { lastStartedId: previousId } = this;
    if (previousId === null || signature !== this.lastOrder || order.length < 2 || at < 0) {
      this.remember(at < 0 ? previousId : startedId, signature);
      return null;
    }
    if (startedId === previousId) return null;
    const previousAt = order.indexOf(previousId);
    this.remember(startedId, signature);
    const expectedId = order[(previousAt + 1) % order.length];
    // The same film may come twice: one place of it that follows is enough.
    const isInOrder =
      order.lastIndexOf(startedId) > previousAt || order.lastIndexOf(previousId) === order.length - 1;
    if (previousAt < 0 || expectedId === undefined || isInOrder) return null;
    const detail = `out-of-order: '${startedId}' (idx ${at}) started after '${previousId}' (idx ${previousAt})`;
    return { startedId, expectedId, detail };
  }

  /** The next start is in order, whatever it is. */
  forget(): void {
    this.lastStartedId = null;
  }

  private remember(startedId: string | null, order: string): void {
    this.lastStartedId = startedId;
    this.lastOrder = order;
  }
}

export const playlistSequenceMonitor = new PlaylistSequenceMonitor();
