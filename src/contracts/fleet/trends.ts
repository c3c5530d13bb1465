// Daily series for charts, and the way of media and commands to the screens.

import { boolean, integer, list, map, nullish, number, object, optional, text, withDefault } from '../json';

export const CommandKindCountSchema = object(() => ({
  count: withDefault(integer({ min: 0 }), 0),
  kind: text(),
}));

export const CommandUsageKPIResponseSchema = object(() => ({
  byKind: optional(list(CommandKindCountSchema)),
  executed: withDefault(integer({ min: 0 }), 0),
  executionRate: withDefault(number({ min: 0 }), 0),
  failed: withDefault(integer({ min: 0 }), 0),
  issued: withDefault(integer({ min: 0 }), 0),
}));

/** Media uploaded, then optimised, then received by screens. */
export const MediaFunnelKPIResponseSchema = object(() => ({
  optimizationFailed: withDefault(integer({ min: 0 }), 0),
  optimized: withDefault(integer({ min: 0 }), 0),
  optimizedRate: withDefault(number({ min: 0 }), 0),
  received: withDefault(integer({ min: 0 }), 0),
  receivedRate: withDefault(number({ min: 0 }), 0),
  uploaded: withDefault(integer({ min: 0 }), 0),
}));

export const MetricsTrendResponseSchema = object(() => ({
  periodEnd: text(),
  periodStart: text(),
  points: optional(list(App_Models_Http_MetricsTrend_DailyPointModelSchema)),
  series: optional(list(TrendSeriesSchema)),
}));

export const PipelineHealthResponseSchema = object(() => ({
  periodEnd: text(),
  periodStart: text(),
  rates: optional(list(RateTrendModelSchema)),
}));

export const RatePointModelSchema = object(() => ({
  day: text(),
  denominator: withDefault(integer({ min: 0 }), 0),
  numerator: withDefault(integer({ min: 0 }), 0),
  /** can exceed 100 */
  pct: withDefault(number({ min: 0 }), 0),
}));

/** Compares the recent half of the window with the earlier one. */
export const RateTrendModelSchema = object(() => ({
  /** in percentage points */
  changePoints: withDefault(number(), 0),
  currentPct: withDefault(number({ min: 0 }), 0),
  key: text(),
  label: text(),
  points: optional(list(RatePointModelSchema)),
  previousPct: withDefault(number({ min: 0 }), 0),
}));

export const SystemEventsKPIResponseSchema = object(() => ({
  commands: optional(CommandUsageKPIResponseSchema),
  media: optional(MediaFunnelKPIResponseSchema),
  periodEnd: text(),
  periodStart: text(),
}));

/** Compares the recent half of the window with the earlier one. */
export const TrendDeltaModelSchema = object(() => ({
  change: withDefault(integer(), 0),
  changePct: nullish(number()),
  current: withDefault(integer({ min: 0 }), 0),
  previous: withDefault(integer({ min: 0 }), 0),
}));

export const TrendSeriesSchema = object(() => ({
  delta: optional(TrendDeltaModelSchema),
  /** a rise is bad news */
  higherIsWorse: withDefault(boolean(), true),
  key: text(),
  label: text(),
  total: withDefault(integer({ min: 0 }), 0),
}));

export const App_Models_Http_MetricsTrend_DailyPointModelSchema = object(() => ({
  day: text(),
  /** by the key of the series */
  values: optional(map(integer())),
}));
