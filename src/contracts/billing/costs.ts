// What the service costs to run and what it earns.

import {
  boolean,
  integer,
  list,
  matching,
  nullish,
  number,
  object,
  optional,
  text,
  withDefault,
} from '../json';

/**
 * Describes cost reports, the state of the cost providers, fixed costs, the exchange rate and
 * revenue figures. Money travels as whole cents, so 1234 in amountBrlCents is 12.34 reais.
 * Breakdown rows hold reais and dollars side by side, while a fixed cost has one amount and names
 * its currency in a field.
 */
export const CostBreakdownRowSchema = object(() => ({
  amountBrlCents: withDefault(integer({ min: 0 }), 0),
  amountUsdCents: withDefault(integer({ min: 0 }), 0),
  category: nullish(text()),
  key: text(),
  label: text(),
  provider: text(),
}));

/**
 * The three breakdowns share one row shape, so only the list a row stands in tells what it is
 * grouped by. usdToBrlRate falls back to 0, which means that a reader has to check it before
 * dividing by it. Only periodStart and periodEnd are required.
 */
export const CostPerScreenResponseSchema = object(() => ({
  activeScreens: withDefault(integer({ min: 0 }), 0),
  activeWindowDays: withDefault(integer({ min: 0 }), 0),
  byProvider: optional(list(CostBreakdownRowSchema)),
  byResource: optional(list(CostBreakdownRowSchema)),
  byService: optional(list(CostBreakdownRowSchema)),
  costPerScreenBrlCents: withDefault(integer({ min: 0 }), 0),
  costPerScreenDayBrlCents: withDefault(integer({ min: 0 }), 0),
  currentMonthBrlCents: withDefault(integer({ min: 0 }), 0),
  dailyBasisMonth: nullish(text()),
  monthly: optional(list(MonthlyCostPointModelSchema)),
  periodEnd: text(),
  periodStart: text(),
  totalBrlCents: withDefault(integer({ min: 0 }), 0),
  totalUsdCents: withDefault(integer({ min: 0 }), 0),
  usdRateFetchedAt: nullish(text()),
  usdRateSource: nullish(text()),
  usdToBrlRate: withDefault(number({ min: 0 }), 0),
}));

/**
 * label and provider are enough to describe a provider that has never been synced: configured
 * becomes false and both counts become 0. The currency falls back to USD here, but to BRL for
 * fixed costs.
 */
export const CostProviderStatusSchema = object(() => ({
  configured: withDefault(boolean(), false),
  currency: withDefault(text(), 'USD'),
  entriesSynced: withDefault(integer({ min: 0 }), 0),
  error: nullish(text()),
  fields: optional(list(text())),
  label: text(),
  lastSyncAt: nullish(text()),
  mask: nullish(text()),
  monthsSynced: withDefault(integer({ min: 0 }), 0),
  provider: text(),
}));

/**
 * ok has no default, so an answer without it cannot pass for either a success or a failure.
 */
export const CostProviderTestResultSchema = object(() => ({
  detail: nullish(text()),
  ok: boolean(),
}));

export const CostProvidersResponseSchema = object(() => ({
  providers: optional(list(CostProviderStatusSchema)),
}));

/**
 * ok decides whether the sync worked. The schema does not tie error to it, and entries and months
 * read as 0 when they are left out.
 */
export const CostSyncResultResponseSchema = object(() => ({
  entries: withDefault(integer({ min: 0 }), 0),
  error: nullish(text()),
  months: withDefault(integer({ min: 0 }), 0),
  ok: boolean(),
}));

/**
 * Unlike in CostProviderStatusSchema, a missing currency is not replaced by USD, so a reader has
 * to cope with null.
 */
export const CostSyncStatusResponseSchema = object(() => ({
  currency: nullish(text()),
  entriesSynced: withDefault(integer({ min: 0 }), 0),
  error: nullish(text()),
  lastSyncAt: nullish(text()),
  monthsSynced: withDefault(integer({ min: 0 }), 0),
  provider: text(),
}));

/**
 * Months are written as four digits, a hyphen and two digits: "2024-07" matches, "2024-7" and
 * "2024-07-01" do not. Either end may be left open with null. The largest amount, 1000000000
 * cents, is 10 million in the chosen currency.
 */
export const CreateFixedCostRequestSchema = object(() => ({
  amountCents: integer({ min: 0, max: 1000000000 }),
  currency: withDefault(matching(/^(BRL|USD)$/), 'BRL'),
  label: text({ min: 1, max: 200 }),
  monthEnd: nullish(matching(/^\d{4}-\d{2}$/)),
  monthStart: nullish(matching(/^\d{4}-\d{2}$/)),
}));

/**
 * manualRate has no default, so the absence of a manual rate stays visible, whereas a missing rate
 * reads as 0 and cannot be told from a real 0.
 */
export const ExchangeRateResponseSchema = object(() => ({
  fetchedAt: nullish(text()),
  manualRate: nullish(number()),
  rate: withDefault(number({ min: 0 }), 0),
  source: text(),
}));

/**
 * churnRatePct may be null, which keeps "no rate known" apart from a churn of 0 percent; a default
 * of 0 would blur the two. dsoDays is a number and not an integer because an average can have a
 * fraction, such as 12.5.
 */
export const FinancialAnalyticsResponseSchema = object(() => ({
  activeCustomers: withDefault(integer({ min: 0 }), 0),
  arrCents: withDefault(integer({ min: 0 }), 0),
  churnRatePct: nullish(number()),
  churnedCustomers: withDefault(integer({ min: 0 }), 0),
  computedAt: nullish(text()),
  /** average days until a charge is paid */
  dsoDays: withDefault(number({ min: 0 }), 0),
  /** 0 when no charge has found its customer yet */
  ledgerEntries: withDefault(integer({ min: 0 }), 0),
  mrrCents: withDefault(integer({ min: 0 }), 0),
  openReceivableCents: withDefault(integer({ min: 0 }), 0),
  overdueReceivableCents: withDefault(integer({ min: 0 }), 0),
  payingCustomersWindow: withDefault(integer({ min: 0 }), 0),
  revenueByMonth: optional(list(MonthlyRevenuePointModelSchema)),
}));

export const FixedCostListResponseSchema = object(() => ({
  rows: optional(list(FixedCostRowSchema)),
}));

/**
 * Currency and months are plain text when read, while CreateFixedCostRequestSchema holds them to
 * patterns when they are written.
 */
export const FixedCostRowSchema = object(() => ({
  amountCents: withDefault(integer({ min: 0 }), 0),
  createdAt: nullish(text()),
  currency: withDefault(text(), 'BRL'),
  entryId: text(),
  label: text(),
  monthEnd: nullish(text()),
  monthStart: nullish(text()),
}));

export const MonthlyCostPointModelSchema = object(() => ({
  amountBrlCents: withDefault(integer({ min: 0 }), 0),
  month: text(),
}));

/**
 * Only month is required, so a month without payments can be sent with its name alone and reads as
 * 0 throughout.
 */
export const MonthlyRevenuePointModelSchema = object(() => ({
  activePayers: withDefault(integer({ min: 0 }), 0),
  /** customers who stopped paying */
  churnedPayers: withDefault(integer({ min: 0 }), 0),
  month: text(),
  newPayers: withDefault(integer({ min: 0 }), 0),
  paidCount: withDefault(integer({ min: 0 }), 0),
  revenueCents: withDefault(integer({ min: 0 }), 0),
}));

/** Each provider has its own idea of them: a key and its secret, or one token. */
export const UpdateCostCredentialsRequestSchema = object(() => ({
  extra: nullish(text({ max: 200 })),
  secretA: text({ min: 1, max: 4000 }),
  secretB: nullish(text({ max: 4000 })),
}));

/**
 * The lower bound has to stay at 0, since 0 is one of the two ways to drop the manual rate; a
 * higher minimum would leave only null for that.
 */
export const UpdateExchangeRateRequestSchema = object(() => ({
  /** null or 0 returns to the market's rate */
  rate: nullish(number({ min: 0, max: 100 })),
}));
