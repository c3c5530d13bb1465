import { Stopwatch, uptimeMs } from '../../../lib/Stopwatch';

const MAX_PENDING = 20;
const MAX_PENDING_AGE_MS = 30_000;
const RESPONSE_SPACING_MS = 5000;

/** Matches the server's replies to the heartbeats that await them, and spaces the screen's own answers. */
export class HeartbeatTracker {
  /** When each was sent, in uptime, the oldest first. */
  private readonly pending = new Map<string, number>();
  private readonly sinceResponse = new Stopwatch();

  static newRequestId(sentAt: number): string {
    const digits = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
    return `hb_${sentAt}_${digits}`;
  }

  get pendingCount(): number {
    return this.pending.size;
  }

  registerSent(id: string): void {
    const now = uptimeMs();
    for (const [pendingId, sentAt] of this.pending) {
      const isExpired = now - sentAt > MAX_PENDING_AGE_MS;
      if (isExpired || this.pending.size > MAX_PENDING) this.pending.delete(pendingId);
    }
    this.pending.set(id, now);
  }

  /** The milliseconds from sending to the reply, or null for a reply that nothing waits for. */
  resolveResponse(id: string | null | undefined): number | null {
    const sentAt = id ? this.pending.get(id) : undefined;
    if (!id || sentAt === undefined) return null;
    this.pending.delete(id);
    return uptimeMs() - sentAt;
  }

  /** True at most once in 5 s, so that a burst of requests doesn't become a burst of answers. */
  shouldSendResponse(): boolean {
    if (this.sinceResponse.isWithin(RESPONSE_SPACING_MS)) return false;
    this.sinceResponse.start();
    return true;
  }
}
