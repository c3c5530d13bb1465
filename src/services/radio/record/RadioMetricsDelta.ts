import * as v from 'valibot';

/** What the radio has done on one day, since the last that the server has heard of it. */
export const radioMetricsDeltaSchema = v.object({
  /** "YYYY-MM-DD" */
  day: v.string(),
  onAirSec: v.number(),
  silenceSec: v.number(),
  plays: v.number(),
  interleaves: v.number(),
  skips: v.number(),
  restarts: v.number(),
  perAudio: v.array(v.object({ audioId: v.string(), plays: v.number(), onAirSec: v.number() })),
});

export type RadioMetricsDelta = v.InferOutput<typeof radioMetricsDeltaSchema>;
