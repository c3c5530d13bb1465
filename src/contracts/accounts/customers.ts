// Customers by how much they use the service.

import { boolean, integer, list, nullish, number, object, optional, text, withDefault } from '../json';
import { EngagementCountsSchema } from '../recommendations/engagement';

export const ClientEngagementResponseSchema = object(() => ({
  daysSinceLast: nullish(integer()),
  firstEngagementAt: nullish(text()),
  lastEngagementAt: nullish(text()),
  lifetime: EngagementCountsSchema,
  period: EngagementCountsSchema,
  periodEnd: text(),
  periodStart: text(),
  userId: text(),
}));

export const CustomerClassCountSchema = object(() => ({
  classification: text(),
  count: withDefault(integer({ min: 0 }), 0),
}));

export const CustomerClassificationResponseSchema = object(() => ({
  geoCoverage: optional(GeoCoverageSummarySchema),
  limit: withDefault(integer({ min: 0 }), 0),
  offset: withDefault(integer({ min: 0 }), 0),
  rows: optional(list(CustomerRowSchema)),
  summary: optional(list(CustomerClassCountSchema)),
  total: withDefault(integer({ min: 0 }), 0),
}));

export const CustomerRowSchema = object(() => ({
  activeScreens: withDefault(integer({ min: 0 }), 0),
  billingStatus: nullish(text()),
  classification: text(),
  contactEmail: nullish(text()),
  contactEmails: optional(list(text())),
  customerNotes: nullish(text()),
  daysSinceLastSignal: nullish(integer()),
  email: nullish(text()),
  excess: withDefault(integer(), 0),
  gatewaySubscriptions: withDefault(integer({ min: 0 }), 0),
  geoCity: nullish(text()),
  geoEnrichedAt: nullish(text()),
  geoLat: nullish(number()),
  geoLon: nullish(number()),
  geoMapped: withDefault(boolean(), false),
  geoState: nullish(text()),
  idleScreens: withDefault(integer({ min: 0 }), 0),
  idleUrgency: withDefault(text(), 'never'),
  invoicesOverdue: withDefault(integer({ min: 0 }), 0),
  legalName: nullish(text()),
  manualSubscriptions: nullish(integer()),
  name: nullish(text()),
  overdueAmountCents: withDefault(integer({ min: 0 }), 0),
  phone: nullish(text()),
  purchaseDate: nullish(text()),
  purchasedTotems: nullish(integer()),
  /** before an administrator's review */
  rawClassification: text(),
  registeredTotems: withDefault(integer({ min: 0 }), 0),
  reviewExpired: withDefault(boolean(), false),
  reviewExpiredReason: nullish(text()),
  /** an administrator found it in order */
  reviewedOk: withDefault(boolean(), false),
  subscriptions: withDefault(integer({ min: 0 }), 0),
  taxId: nullish(text()),
  tradeName: nullish(text()),
  usageSignal: withDefault(text(), 'no_fleet'),
  userId: text(),
}));

/** How many of the listed customers have a known place. */
export const GeoCoverageSummarySchema = object(() => ({
  mapped: withDefault(integer({ min: 0 }), 0),
  mappedPercent: withDefault(number({ min: 0, max: 100 }), 0),
  total: withDefault(integer({ min: 0 }), 0),
  unmapped: withDefault(integer({ min: 0 }), 0),
}));

export const InactiveClientRowSchema = object(() => ({
  daysSinceLast: nullish(integer()),
  email: nullish(text()),
  lastEngagementAt: nullish(text()),
  lifetimeTotal: withDefault(integer({ min: 0 }), 0),
  name: nullish(text()),
  neverUsed: withDefault(boolean(), false),
  userId: text(),
}));

export const InactiveClientsResponseSchema = object(() => ({
  items: optional(list(InactiveClientRowSchema)),
  neverUsedCount: withDefault(integer({ min: 0 }), 0),
  /** without any use */
  thresholdDays: integer(),
  total: withDefault(integer({ min: 0 }), 0),
}));

export const UserActivityResponseSchema = object(() => ({
  rows: optional(list(UserActivityRowSchema)),
  totals: optional(UserActivityTotalsSchema),
}));

export const UserActivityRowSchema = object(() => ({
  email: nullish(text()),
  isAdmin: withDefault(boolean(), false),
  lastLogin: nullish(text()),
  lastSeen: nullish(text()),
  name: nullish(text()),
  userId: text(),
}));

export const UserActivityTotalsSchema = object(() => ({
  active24H: withDefault(integer({ min: 0 }), 0),
  active30D: withDefault(integer({ min: 0 }), 0),
  active7D: withDefault(integer({ min: 0 }), 0),
  active7DRatio: withDefault(number({ min: 0, max: 100 }), 0),
  inactive30D: withDefault(integer({ min: 0 }), 0),
  neverLoggedIn: withDefault(integer({ min: 0 }), 0),
  total: withDefault(integer({ min: 0 }), 0),
}));
