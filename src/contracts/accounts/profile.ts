// What users tell about themselves and their shop, and the acts that must be provable.

import {
  anything,
  boolean,
  dateTime,
  integer,
  list,
  map,
  nullable,
  nullish,
  object,
  oneOf,
  optional,
  text,
  withDefault,
} from '../json';

export const BusinessHoursSchema = object(() => ({
  close: withDefault(text(), '18:00'),
  open: withDefault(text(), '08:00'),
  /** from 0 for Monday */
  weekdays: optional(list(integer())),
}));

/** The kind of shop, which decides what it is offered. */
export const BusinessNicheSchema = oneOf(
  'pharmacy',
  'butchers',
  'ice_cream_shop',
  'soccer_arena',
  'tech_repair',
  'produce_market',
  'construction',
  'pet_shop',
  'warehouse',
  'beverage_depot',
  'supermarket',
  'pizzeria',
  'gym',
  'others',
);

/** The customer looked at a delivered screen and says whether it is in order. */
export const DeliveryAcceptanceInputSchema = object(() => ({
  device: nullish(map(anything())),
  reportedIssue: nullish(text()),
  /** "ok", "defect" or "skipped" */
  screenTestResult: text(),
  screenTestShown: withDefault(boolean(), true),
  sessionId: nullish(text()),
  termsVersion: nullish(text()),
}));

export const DeliveryAcceptanceResponseSchema = object(() => ({
  acceptanceId: text(),
  needsTicket: withDefault(boolean(), false),
  outcome: text(),
  reportedIssue: nullish(text()),
  screenTestResult: text(),
}));

export const SupportInteractionInputSchema = object(() => ({
  attachmentSha256: nullish(text()),
  category: text(),
  channel: text(),
  detail: nullish(map(anything())),
  direction: withDefault(text(), 'inbound'),
  externalRef: nullish(text({ max: 200 })),
  occurredAt: nullish(dateTime()),
  resolution: nullish(text({ max: 1000 })),
  subject: nullish(text({ max: 500 })),
  tvId: nullish(text()),
}));

/** An act with legal meaning; it never carries what the user typed. */
export const UiInteractionInputSchema = object(() => ({
  action: text(),
  sessionId: nullish(text({ max: 120 })),
  targetId: nullish(text({ max: 120 })),
  targetType: nullish(text({ max: 60 })),
  tvId: nullish(text()),
}));

export const UpdateNameRequestSchema = object(() => ({
  name: nullish(text({ max: 120 })),
}));

export const UpdateNameResponseSchema = object(() => ({
  message: text(),
  /** null when it was removed */
  name: nullable(text()),
  uid: text(),
  updatedAt: text(),
}));

export const UpdateNicheRequestSchema = object(() => ({
  niche: BusinessNicheSchema,
}));

export const UpdateNicheResponseSchema = object(() => ({
  message: text(),
  niche: text(),
  uid: text(),
  updatedAt: text(),
}));

export const UserPreferencesSchema = object(() => ({
  businessHours: optional(BusinessHoursSchema),
  timezone: withDefault(text(), 'America/Sao_Paulo'),
}));

/** An absent field keeps its value. */
export const UserPreferencesUpdateSchema = object(() => ({
  businessHours: nullish(BusinessHoursSchema),
  timezone: nullish(text()),
}));

export const UserProfileResponseSchema = object(() => ({
  createdAt: withDefault(text(), ''),
  email: text(),
  isAdmin: withDefault(boolean(), false),
  name: nullish(text()),
  niche: withDefault(text(), 'others'),
  uid: text(),
  updatedAt: withDefault(text(), ''),
}));
