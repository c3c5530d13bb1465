/** What the uploaders carry. The schemas look at what comes back from storage; names are those of the server. */
import * as v from 'valibot';

const text = v.exactOptional(v.string());
const number = v.exactOptional(v.number());
const textOrNull = v.exactOptional(v.nullable(v.string()));

export const SystemEventSchema = v.object({
  eventType: v.picklist(['media_optimization_received', 'command_executed', 'command_failed']),
  /** The media concerned. */
  subjectId: text,
  /** The command's action. */
  detail: text,
  valueNum: number,
  clientTimestamp: text,
});
export type SystemEvent = v.InferOutput<typeof SystemEventSchema>;

export const HealthEventSchema = v.object({
  eventType: v.picklist([
    'video_incomplete',
    'playback_underrun',
    'viewtime_clamped',
    'sequence_violation',
    'media_stall',
    'internet_down',
    'internet_up',
    'server_disconnected',
    'server_reconnected',
    'app_gap',
    'radio_player_stall',
    'radio_storage_full',
    'radio_download_failed',
  ]),
  mediaId: text,
  mediaTitle: text,
  expectedSec: number,
  actualSec: number,
  durationSec: number,
  detail: text,
  clientTimestamp: text,
});
export type HealthEvent = v.InferOutput<typeof HealthEventSchema>;

/** One showing of a media, or one playing of a song: shops are paid for these. */
export const MediaMetricEventSchema = v.object({
  mediaId: v.string(),
  mediaTitle: textOrNull,
  mediaUrl: textOrNull,
  startedAt: textOrNull,
  endedAt: textOrNull,
  viewTimeSec: v.number(),
  status: v.picklist(['completed', 'skipped', 'error']),
  configuredAt: textOrNull,
});
export type MediaMetricEvent = v.InferOutput<typeof MediaMetricEventSchema>;
