// Payment gateways, their webhooks and charges that belong to nobody yet.

import {
  boolean,
  integer,
  list,
  nullish,
  number,
  object,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * Describes the state and credentials of payment gateways, the counters of the webhook bus, and
 * the charges whose account is still sought. gatewayId ties an answer to its gateway. The status
 * of a gateway tells of its secrets through flags and a mask. The three request shapes are built
 * with strictObject, the answers with object. An activation request that leaves out isActive means
 * true.
 */
export const ActivateGatewayRequestSchema = strictObject(() => ({
  isActive: withDefault(boolean(), true),
}));

/**
 * Copies the counters of the totals and adds the day, so both shapes stay in step. fields() has to
 * be called inside the function: BusMetricsTotalsSchema is declared further down, and reading it
 * while the module loads would throw a ReferenceError. As day comes after the spread, it would win
 * over a counter of the same name.
 */
export const BusMetricDayPointSchema = object(() => ({
  ...BusMetricsTotalsSchema.fields(),
  day: text(),
}));

/**
 * BusMetricDayPointSchema takes its counters from here, so a change alters the daily points too,
 * and a counter without a default would become required in both.
 */
export const BusMetricsTotalsSchema = object(() => ({
  consumeFailed: withDefault(integer({ min: 0 }), 0),
  consumed: withDefault(integer({ min: 0 }), 0),
  duplicate: withDefault(integer({ min: 0 }), 0),
  /** stored, but not passed on */
  inboxOnly: withDefault(integer({ min: 0 }), 0),
  invalidSignature: withDefault(integer({ min: 0 }), 0),
  published: withDefault(integer({ min: 0 }), 0),
  received: withDefault(integer({ min: 0 }), 0),
}));

export const GatewayCapabilityModelSchema = object(() => ({
  boleto: withDefault(boolean(), false),
  creditCard: withDefault(boolean(), false),
  pix: withDefault(boolean(), false),
  subscriptions: withDefault(boolean(), false),
}));

/**
 * ok has three states, so compare it with false to find a failed check; a plain negation would
 * also catch the null of a check that was not tried.
 */
export const GatewayHealthModelSchema = object(() => ({
  checkedAt: nullish(text()),
  latencyMs: nullish(integer()),
  /** null when it was not tried */
  ok: nullish(boolean()),
}));

/**
 * In contrast to GatewayHealthModelSchema, ok must be true or false here, and null is not an
 * answer.
 */
export const GatewayTestResultSchema = object(() => ({
  detail: nullish(text()),
  latencyMs: nullish(integer()),
  ok: boolean(),
}));

/**
 * windowDays lies between 1 and 90 and becomes 7 when it is left out. points and totals are
 * optional independently of each other, so one may come without the other.
 */
export const PaymentBusMetricsResponseSchema = object(() => ({
  busEnabled: withDefault(boolean(), false),
  busReady: withDefault(boolean(), false),
  gatewayId: text(),
  points: optional(list(BusMetricDayPointSchema)),
  totals: optional(BusMetricsTotalsSchema),
  windowDays: withDefault(integer({ min: 1, max: 90 }), 7),
}));

/**
 * Only gatewayId and label are required. A status with nothing else describes a gateway that is
 * supported but inactive, with neither key nor webhook secret.
 */
export const PaymentGatewayStatusSchema = object(() => ({
  apiKeyMask: nullish(text()),
  baseUrl: nullish(text()),
  capabilities: optional(GatewayCapabilityModelSchema),
  consoleUrl: nullish(text()),
  gatewayId: text(),
  hasApiKey: withDefault(boolean(), false),
  hasWebhookSecret: withDefault(boolean(), false),
  health: optional(GatewayHealthModelSchema),
  isActive: withDefault(boolean(), false),
  label: text(),
  supported: withDefault(boolean(), true),
  updatedAt: nullish(text()),
}));

export const PaymentIntegrationsResponseSchema = object(() => ({
  activeGatewayId: nullish(text()),
  busEnabled: withDefault(boolean(), false),
  busReady: withDefault(boolean(), false),
  gateways: optional(list(PaymentGatewayStatusSchema)),
}));

/**
 * Read on until nextCursor is absent. rows is optional, so a page without a list is valid and does
 * not by itself mean the end.
 */
export const PaymentUnmatchedResponseSchema = object(() => ({
  consoleUrl: nullish(text()),
  gatewayId: text(),
  /** absent on the last page */
  nextCursor: nullish(text()),
  rows: optional(list(UnmatchedInvoiceRowSchema)),
  total: withDefault(integer({ min: 0 }), 0),
}));

/** Goes through the charges of a gateway and finds their accounts. */
export const ReconcileStatusResponseSchema = object(() => ({
  backfilled: withDefault(integer({ min: 0 }), 0),
  chargesProcessed: withDefault(integer({ min: 0 }), 0),
  error: nullish(text()),
  finished: withDefault(boolean(), false),
  gatewayId: text(),
  matched: withDefault(integer({ min: 0 }), 0),
  pages: withDefault(integer({ min: 0 }), 0),
  phase: withDefault(text(), 'scan'),
  running: withDefault(boolean(), false),
  startedAt: nullish(text()),
  unmatched: withDefault(integer({ min: 0 }), 0),
  updatedAt: nullish(text()),
}));

/**
 * No field has a default, so a count of 0 has to be sent explicitly, unlike in most counters
 * around it.
 */
export const ReprocessResponseSchema = object(() => ({
  analyzed: integer(),
  failed: integer(),
  kind: text(),
  skipped: integer(),
}));

export const TestWebhookRequestSchema = strictObject(() => ({
  token: text({ min: 1, max: 1024 }),
}));

/**
 * valid carries the verdict and is required; the fingerprints and the reason only help to explain
 * it and may be left out.
 */
export const TestWebhookResultSchema = object(() => ({
  expectedFingerprint: withDefault(text(), ''),
  reason: nullish(text()),
  receivedFingerprint: withDefault(text(), ''),
  valid: boolean(),
}));

/** A charge without an account, with what helps to find the payer. */
export const UnmatchedInvoiceRowSchema = object(() => ({
  amountCents: withDefault(integer({ min: 0 }), 0),
  chargeRef: text(),
  consoleUrl: nullish(text()),
  dueDate: nullish(text()),
  payerEmail: nullish(text()),
  payerPhone: nullish(text()),
  payerTaxId: nullish(text()),
  receivedAt: nullish(text()),
  status: text(),
}));

/** An empty field keeps the stored value, and no secret is ever given back. */
export const UpdateCredentialsRequestSchema = strictObject(() => ({
  apiKey: nullish(text({ max: 1024 })),
  baseUrl: nullish(text({ max: 512 })),
  label: nullish(text({ max: 120 })),
  webhookSecret: nullish(text({ max: 1024 })),
}));

/** Says only that the call arrived. */
export const WebhookIngestAckSchema = object(() => ({
  ingressId: nullish(text()),
  received: withDefault(boolean(), true),
}));

/**
 * failureRate is a share from 0 to 1 and not a percentage: 3 invalid calls out of 12 are 0.25, and
 * 25 would be out of range.
 */
export const WebhookSignatureHealthResponseSchema = object(() => ({
  /** so many are wrong that somebody should look */
  degraded: withDefault(boolean(), false),
  failureRate: withDefault(number({ min: 0, max: 1 }), 0),
  invalid: withDefault(integer({ min: 0 }), 0),
  total: withDefault(integer({ min: 0 }), 0),
}));
