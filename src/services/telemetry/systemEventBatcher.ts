import { logCustomEvent } from '../observabilityLogger';

export interface SystemEvent {
  eventType: 'media_optimization_received' | 'command_executed' | 'command_failed';
  /** The media concerned. */
  subjectId?: string;
  /** The command's action. */
  detail?: string;
}

/** What the screen did at the server's request. It is written to the log; this player doesn't send it yet. */
export const systemEventBatcher = {
  async initialize(): Promise<void> {},

  enqueue({ eventType, ...fields }: SystemEvent): void {
    logCustomEvent(eventType, fields);
  },
};
