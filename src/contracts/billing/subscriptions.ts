// Plans, purchases and the invoices that a customer sees.

import { boolean, integer, list, nullish, object, optional, text, withDefault } from '../json';

/**
 * Describes the way from a public plan through the checkout to the customer's invoices, along with
 * summaries of who has paid. planId leads from the plan into the checkout request, and the
 * chargeRef that comes back names the charge in the status answer and in the invoice rows. Amounts
 * are whole cents, so 2990 is 29.90.
 */
export const BillingSummaryResponseSchema = object(() => ({
  adimplentes: withDefault(integer({ min: 0 }), 0),
  inadimplentes: withDefault(integer({ min: 0 }), 0),
  totalOverdueAmountCents: withDefault(integer({ min: 0 }), 0),
  totalOverdueInvoices: withDefault(integer({ min: 0 }), 0),
  totalWithBilling: withDefault(integer({ min: 0 }), 0),
}));

/**
 * active has no default, so the caller has to say whether subscriptions are switched on or off.
 */
export const BulkSetSubscriptionRequestSchema = object(() => ({
  active: boolean(),
  userIds: optional(list(text(), { max: 5000 })),
}));

/**
 * Only planId is required. The payer's details are limited in length but not checked for their
 * format.
 */
export const CheckoutRequestSchema = object(() => ({
  payerEmail: nullish(text({ max: 200 })),
  payerName: nullish(text({ max: 200 })),
  payerPhone: nullish(text({ max: 20 })),
  payerTaxId: nullish(text({ max: 20 })),
  paymentMethod: nullish(text({ max: 20 })),
  planId: text({ min: 1, max: 200 }),
}));

/**
 * Each way to pay may be null, so a client has to look at which of the link and the Pix fields
 * arrived.
 */
export const CheckoutResponseSchema = object(() => ({
  chargeRef: text(),
  /** where the customer can pay */
  invoiceUrl: nullish(text()),
  pixExpiresAt: nullish(text()),
  pixPayload: nullish(text()),
  pixQrBase64: nullish(text()),
}));

/**
 * status is plain text to the schema, so a reader needs a branch for words other than the four
 * listed.
 */
export const CheckoutStatusResponseSchema = object(() => ({
  chargeRef: text(),
  points: withDefault(integer(), 0),
  /** "pending", "confirmed", "failed" or "unknown" */
  status: text(),
}));

export const MyInvoicesResponseSchema = object(() => ({
  open: withDefault(integer({ min: 0 }), 0),
  openAmountCents: withDefault(integer({ min: 0 }), 0),
  overdue: withDefault(integer({ min: 0 }), 0),
  overdueAmountCents: withDefault(integer({ min: 0 }), 0),
  paid: withDefault(integer({ min: 0 }), 0),
  rows: optional(list(UserInvoiceRowSchema)),
  total: withDefault(integer({ min: 0 }), 0),
}));

/**
 * amountCents has no default, so a plan without a price is refused instead of being read as free.
 */
export const PublicPlanSchema = object(() => ({
  amountCents: integer(),
  /** such as "monthly" */
  cycle: text(),
  name: text(),
  planId: text(),
}));

export const PublicPlansResponseSchema = object(() => ({
  plans: optional(list(PublicPlanSchema)),
}));

export const UserInvoiceRowSchema = object(() => ({
  amountCents: withDefault(integer({ min: 0 }), 0),
  boletoUrl: nullish(text()),
  chargeRef: text(),
  dueDate: nullish(text()),
  gatewayId: nullish(text()),
  invoiceUrl: nullish(text()),
  isBoleto: withDefault(boolean(), false),
  isOverdue: withDefault(boolean(), false),
  isPaid: withDefault(boolean(), false),
  method: nullish(text()),
  paidAt: nullish(text()),
  status: text(),
}));
