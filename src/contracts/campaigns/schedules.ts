// When campaigns run and their art is shown.

import {
  anything,
  boolean,
  dateTime,
  integer,
  list,
  map,
  nullish,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { RunWindowModelSchema } from './runs';
import { SectionOverlayModelSchema } from './sections';

/**
 * Describes when a campaign's art is shown: entries that place an art in a section, a subscription
 * with its settings, and a recurrence whose preview lists run windows. A schedule is saved as one
 * list of entries and answered with a count, while a subscription is saved through a request in
 * which each field may be left out. The windows and the overlays take their shape from the runs
 * and sections modules.
 */
export const CampaignScheduleResponseSchema = object(() => ({
  campaignId: text(),
  entries: optional(list(ScheduleEntryModelSchema)),
}));

/**
 * Both autopilot and canAutopublish default to false, so an answer that lacks them is not taken as
 * leave to publish without approval.
 */
export const CampaignSubscriptionResponseSchema = object(() => ({
  active: withDefault(boolean(), true),
  /** runs need no approval */
  autopilot: withDefault(boolean(), false),
  backgroundBySection: optional(map(text())),
  campaignId: text(),
  canAutopublish: withDefault(boolean(), false),
  lastRunKey: nullish(text()),
  minItemsBySection: optional(map(integer())),
  nextRunAt: nullish(dateTime()),
  overlays: optional(map(SectionOverlayModelSchema)),
  reviewedRuns: withDefault(integer(), 0),
  tvIdsBySection: optional(map(list(text()))),
}));

/**
 * With nothing given, the rule is weekly with interval 1, and art is published for 7 days, from
 * 08:00 to 23:59. anchorDay stops at 28, the last day number that every month has; 366 days cover
 * a leap year, and 720 hours are 30 days. In displayDays 0 is Monday, so 6 is Sunday; its limit of
 * 7 is on the length of the list, not on the values.
 */
export const RecurrenceModelSchema = object(() => ({
  anchorDay: nullish(integer({ min: 1, max: 28 })),
  anchorWeekday: nullish(integer({ min: 0, max: 6 })),
  /** from 0 for Monday */
  displayDays: optional(list(integer(), { max: 7 })),
  /** how long the art stays published */
  durationDays: withDefault(integer({ min: 1, max: 366 }), 7),
  endTime: withDefault(text(), '23:59'),
  interval: withDefault(integer({ min: 1, max: 52 }), 1),
  kind: withDefault(text(), 'weekly'),
  leadTimeHours: withDefault(integer({ min: 0, max: 720 }), 48),
  startTime: withDefault(text(), '08:00'),
  until: nullish(text()),
}));

/**
 * Problems and windows may come together, so a problem does not mean that there are no windows.
 */
export const RecurrencePreviewResponseSchema = object(() => ({
  /** such as days that never come */
  problems: optional(list(text())),
  windows: optional(list(RunWindowModelSchema)),
}));

/** Replaces the whole schedule. */
export const SaveCampaignScheduleRequestSchema = object(() => ({
  entries: optional(list(ScheduleEntryModelSchema)),
}));

export const SaveCampaignScheduleResultSchema = object(() => ({
  campaignId: text(),
  saved: integer(),
}));

/**
 * Nothing is defaulted, so a left-out field can be told from a chosen value. With the response's
 * default for active, a request of just {autopilot: true} would also carry active: true and could
 * wake a paused subscription.
 */
export const SaveSubscriptionRequestSchema = object(() => ({
  active: nullish(boolean()),
  autopilot: nullish(boolean()),
  backgroundBySection: nullish(map(text())),
  minItemsBySection: nullish(map(integer())),
  tvIdsBySection: nullish(map(list(text()))),
  windowOverride: nullish(map(anything())),
}));

/**
 * Only artId and sectionId are required, and neither may be empty. Dates, times and days have no
 * defaults, so an entry without limits stays distinct from one that states them.
 */
export const ScheduleEntryModelSchema = object(() => ({
  artId: text({ min: 1 }),
  daysOfWeek: nullish(list(integer())),
  designOverrides: optional(map(anything())),
  endDate: nullish(text()),
  endTime: nullish(text()),
  order: nullish(integer()),
  perTvEnabled: withDefault(boolean(), false),
  presetId: nullish(text()),
  sectionId: text({ min: 1 }),
  startDate: nullish(text()),
  startTime: nullish(text()),
  tvIds: optional(list(text())),
  tvWindows: optional(map(anything())),
}));
