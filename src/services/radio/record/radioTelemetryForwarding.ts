/** What the server is to hear of the things that happen to the radio. */
import { asText } from '../../../lib/records';
import type { MetricsBatcher } from '../../metricsBatcher';
import type { HealthEventBatcher } from '../../telemetry/healthEventBatcher';
import type { HealthEvent, MediaMetricEvent } from '../../telemetry/uploads/events';
import type { RadioMetricsAccumulator } from './RadioMetricsAccumulator';

type Data = Readonly<Record<string, unknown>>;
type Clock = () => number;

/** Songs and spots are paid for like films: they go the same way, under the audio's id. */
const PLAYS: Readonly<Record<string, { status: MediaMetricEvent['status']; counter: Counter }>> = {
  'radio.track_played': { status: 'completed', counter: 'play' },
  'radio.interleave_executed': { status: 'completed', counter: 'interleave' },
  'radio.skip_missing': { status: 'skipped', counter: 'skip' },
};

type Counter = 'play' | 'interleave' | 'skip';

const TROUBLES: Readonly<Record<string, HealthEvent['eventType']>> = {
  'radio.player_gave_up': 'radio_player_stall',
  'radio.storage_full': 'radio_storage_full',
  'radio.download_failed': 'radio_download_failed',
};

const MAX_DETAIL_LENGTH = 500;

export function toMetricEvent(name: string, data: Data, clock: Clock = Date.now): MediaMetricEvent | null {
  const play = PLAYS[name];
  const mediaId = asText(data['audioId']);
  if (!play || mediaId === undefined) return null;
  return { mediaId, status: play.status, viewTimeSec: 0, endedAt: new Date(clock()).toISOString() };
}

export function toHealthEvent(name: string, data: Data): HealthEvent | null {
  const eventType = TROUBLES[name];
  if (!eventType) return null;
  const mediaId = asText(data['audioId']);
  const detail = asText(data['error'])?.slice(0, MAX_DETAIL_LENGTH);
  return { eventType, ...(mediaId !== undefined && { mediaId }), ...(detail !== undefined && { detail }) };
}

export function accumulateMetric(accumulator: RadioMetricsAccumulator, name: string, data: Data): boolean {
  const counter = PLAYS[name]?.counter;
  const audioId = asText(data['audioId']);
  if (counter === 'skip') accumulator.skip();
  else if (counter && audioId !== undefined) accumulator[counter](audioId);
  else return false;
  return true;
}

export function forwardToMetrics(
  batcher: Pick<MetricsBatcher, 'enqueue'>,
  name: string,
  data: Data,
  clock?: Clock,
): boolean {
  const event = toMetricEvent(name, data, clock);
  if (event) batcher.enqueue(event);
  return event !== null;
}

export function forwardToHealth(
  batcher: Pick<HealthEventBatcher, 'enqueue'>,
  name: string,
  data: Data,
  clock: Clock = Date.now,
): boolean {
  const event = toHealthEvent(name, data);
  if (event) batcher.enqueue({ ...event, clientTimestamp: new Date(clock()).toISOString() });
  return event !== null;
}
