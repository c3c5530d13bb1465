import * as v from 'valibot';

import type { Message } from './Message';

/** One kind of report, with the newest first. */
export interface ReportKind {
  /** The path or the type of message that it came by. */
  kind: string;
  count: number;
  latest: readonly Report[];
}

export interface Report {
  at: number;
  /** Null for what an unpaired screen sends. */
  tvId: string | null;
  body: unknown;
}

/** Messages on the socket that tell what a screen does; the others are conversation. */
const REPORTING_MESSAGES = new Set([
  'batch_events',
  'media_download_completed',
  'media_download_failed',
  'media_download_started',
  'media_playing',
  'media_status_sync',
  'native_update_status',
  'orientation_status',
  'playlist_sync_ack',
  'radio_state',
  'storage_update',
  'tv_device_sync',
  'tv_log_batch',
  'tv_log_buffer',
  'tv_status_notify',
]);

/** While nobody watches a screen, it keeps its messages and sends them together. */
const BatchSchema = v.object({ events: v.array(v.looseObject({ type: v.string() })) });

const KEPT_OF_EACH = 10;

/** What screens have told of themselves, over HTTP and on the socket, in their own words. */
export class Reports {
  private readonly kinds = new Map<string, ReportKind>();

  constructor(private readonly now: () => number) {}

  add(kind: string, tvId: string | null, body: unknown): void {
    const { count, latest } = this.of(kind);
    const report = { at: this.now(), tvId, body };
    this.kinds.set(kind, {
      kind,
      count: count + 1,
      latest: [report, ...latest].slice(0, KEPT_OF_EACH),
    });
  }

  hear(tvId: string | null, { type, data }: Message): void {
    if (REPORTING_MESSAGES.has(type)) this.add(type, tvId, data);
    if (type === 'batch_events' && v.is(BatchSchema, data)) {
      for (const event of data.events) if (event.type !== type) this.hear(tvId, event);
    }
  }

  of(kind: string): ReportKind {
    return this.kinds.get(kind) ?? { kind, count: 0, latest: [] };
  }

  all(): ReportKind[] {
    return [...this.kinds.values()].sort((a, b) => a.kind.localeCompare(b.kind));
  }
}
