import { BatchUploader, type UploaderSurroundings } from './uploads/BatchUploader';
import type { HealthEvent } from './uploads/events';
import { HEALTH_EVENTS } from './uploads/uploaderTraits';

export type { HealthEvent } from './uploads/events';

/** Reports what went wrong on the screen. */
export class HealthEventBatcher extends BatchUploader<HealthEvent> {
  constructor(...surroundings: UploaderSurroundings) {
    super(HEALTH_EVENTS, ...surroundings);
  }
}

export const healthEventBatcher = new HealthEventBatcher();
