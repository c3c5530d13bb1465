import { BatchUploader, type UploaderSurroundings } from './uploads/BatchUploader';
import type { SystemEvent } from './uploads/events';
import { SYSTEM_EVENTS } from './uploads/uploaderTraits';

export type { SystemEvent } from './uploads/events';

/** Reports what the screen did at the server's request. */
export class SystemEventBatcher extends BatchUploader<SystemEvent> {
  constructor(...surroundings: UploaderSurroundings) {
    super(SYSTEM_EVENTS, ...surroundings);
  }
}

export const systemEventBatcher = new SystemEventBatcher();
