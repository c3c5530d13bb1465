import { BatchUploader, type UploaderSurroundings } from './telemetry/uploads/BatchUploader';
import type { MediaMetricEvent } from './telemetry/uploads/events';
import { PLAY_METRICS } from './telemetry/uploads/uploaderTraits';

export type { MediaMetricEvent } from './telemetry/uploads/events';

/** Carries the proof of what was played. */
export class MetricsBatcher extends BatchUploader<MediaMetricEvent> {
  constructor(...surroundings: UploaderSurroundings) {
    super(PLAY_METRICS, ...surroundings);
  }
}

export const metricsBatcher = new MetricsBatcher();
