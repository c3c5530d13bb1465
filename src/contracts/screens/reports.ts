// What screens report about themselves: what they played and how they are.

import { boolean, integer, list, nullish, number, object, oneOf, text } from '../json';

export const DeviceSnapshotInputSchema = object(() => ({
  appVersion: nullish(text()),
  batteryLevel: nullish(number({ min: 0, max: 100 })),
  brand: nullish(text()),
  /** the access point, hashed */
  bssidHash: nullish(text({ max: 64 })),
  /** from which the logic is updated */
  channel: nullish(text()),
  connectionQuality: nullish(oneOf('excellent', 'good', 'poor', 'unstable')),
  cpuUsedPercent: nullish(number({ min: 0, max: 100 })),
  /** of the logic that updates over the air */
  jsVersion: nullish(text()),
  mediaCacheBytes: nullish(integer({ min: 0 })),
  mediaCacheFiles: nullish(integer({ min: 0 })),
  memoryTotalBytes: nullish(integer({ min: 0 })),
  memoryUsedBytes: nullish(integer({ min: 0 })),
  memoryUsedPercent: nullish(number({ min: 0, max: 100 })),
  model: nullish(text()),
  networkType: nullish(text()),
  osVersion: nullish(text()),
  /** what an update of the logic must match */
  runtimeVersion: nullish(text()),
  signalStrength: nullish(number()),
  /** the network's name, hashed */
  ssidHash: nullish(text({ max: 64 })),
  storageTotalBytes: nullish(integer({ min: 0 })),
  storageUsedBytes: nullish(integer({ min: 0 })),
  storageUsedPercent: nullish(number({ min: 0, max: 100 })),
  updateId: nullish(text()),
  uptimeSec: nullish(integer({ min: 0 })),
}));

export const DeviceSnapshotResponseSchema = object(() => ({
  success: boolean(),
}));

export const HealthEventInputSchema = object(() => ({
  actualSec: nullish(integer({ min: 0 })),
  clientTimestamp: nullish(text()),
  detail: nullish(text({ max: 500 })),
  durationSec: nullish(integer({ min: 0 })),
  eventType: TVHealthEventTypeSchema,
  expectedSec: nullish(integer({ min: 0 })),
  mediaId: nullish(text()),
  mediaTitle: nullish(text()),
}));

/** Signs of an unstable connection that the server notices. */
export const HealthEventTypeSchema = oneOf(
  'rapid_reconnect_rejected',
  'flap_detected',
  'rate_limit_exceeded',
);

export const HealthEventsBatchRequestSchema = object(() => ({
  events: list(HealthEventInputSchema),
}));

export const HealthSeveritySchema = oneOf('info', 'warning', 'critical');

/** One showing of one media, the proof that it played. */
export const MediaMetricEventSchema = object(() => ({
  configuredAt: nullish(text()),
  endedAt: nullish(text()),
  mediaId: text(),
  mediaTitle: nullish(text()),
  mediaUrl: nullish(text()),
  startedAt: nullish(text()),
  /** ran its course, was cut short, or failed */
  status: oneOf('completed', 'skipped', 'error'),
  viewTimeSec: number({ min: 0 }),
}));

export const MetricsBatchRequestSchema = object(() => ({
  events: list(MediaMetricEventSchema),
}));

/** Problems that a screen notices itself. */
export const TVHealthEventTypeSchema = oneOf(
  'video_incomplete',
  'media_stall',
  'playback_underrun',
  'sequence_violation',
  'viewtime_clamped',
  'internet_down',
  'internet_up',
  'server_disconnected',
  'server_reconnected',
  'radio_player_stall',
  'radio_storage_full',
  'radio_download_failed',
  'app_gap',
);
