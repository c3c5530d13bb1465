import { EVENT } from '../../constants/events';

export const StreamingMode = {
  /** Status events are held and sent together. */
  IDLE: 'idle',
  /** A dashboard is watching: everything is sent at once. */
  STREAMING: 'streaming',
} as const;

export type StreamingMode = (typeof StreamingMode)[keyof typeof StreamingMode];

/** Frames of which only the latest matters to a server that nobody watches live. */
export const BATCH_ELIGIBLE_EVENTS: ReadonlySet<string> = new Set([
  EVENT.MEDIA_PLAYING,
  'tv_status',
  EVENT.TV_STATUS_NOTIFY,
  EVENT.STORAGE_UPDATE,
]);

export function isBatchEligible(type: string): boolean {
  return BATCH_ELIGIBLE_EVENTS.has(type);
}
