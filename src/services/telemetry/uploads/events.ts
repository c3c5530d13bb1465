/**
 * What the uploaders carry, in the server's words. The schemas look at what comes back from storage, too: a field
 * that they don't name is lost with the next restart.
 */
import * as v from 'valibot';

import type { HealthEventInputSchema, MediaMetricEventSchema } from '../../../contracts/playerSchemas';

/** Nothing of it is in the contracts. */
export const SystemEventSchema = v.object({
  eventType: v.picklist(['media_optimization_received', 'command_executed', 'command_failed']),
  /** The media concerned. */
  subjectId: v.exactOptional(v.string()),
  /** The command's action. */
  detail: v.exactOptional(v.string()),
  valueNum: v.exactOptional(v.number()),
  clientTimestamp: v.exactOptional(v.string()),
});
export type SystemEvent = v.InferOutput<typeof SystemEventSchema>;

export type HealthEvent = v.InferOutput<typeof HealthEventInputSchema>;

/** One showing of a media, or one playing of a song: shops are paid for these. */
export type MediaMetricEvent = v.InferOutput<typeof MediaMetricEventSchema>;
