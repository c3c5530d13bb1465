// Everything about one customer.

import { boolean, email, integer, list, nullish, number, object, optional, text, withDefault } from '../json';

export const CustomerDetailResponseSchema = object(() => ({
  availabilityRatio: nullish(number()),
  billingStatus: nullish(text()),
  billingUpdatedAt: nullish(text()),
  classification: withDefault(text(), 'unknown'),
  contactEmail: nullish(text()),
  contactEmails: optional(list(text())),
  contactPhones: optional(list(text())),
  customerNotes: nullish(text()),
  email: nullish(text()),
  excess: withDefault(integer(), 0),
  gatewaySubscriptions: withDefault(integer({ min: 0 }), 0),
  incompleteCount: withDefault(integer({ min: 0 }), 0),
  invoices: optional(list(CustomerInvoiceRowSchema)),
  invoicesOverdue: withDefault(integer({ min: 0 }), 0),
  invoicesPaid: withDefault(integer({ min: 0 }), 0),
  invoicesTotal: withDefault(integer({ min: 0 }), 0),
  lastLogin: nullish(text()),
  lastPaymentAt: nullish(text()),
  lastSeen: nullish(text()),
  legalName: nullish(text()),
  manualSubscriptions: nullish(integer()),
  name: nullish(text()),
  offlineSeconds: withDefault(integer({ min: 0 }), 0),
  oldestOverdueDue: nullish(text()),
  overdueAmountCents: withDefault(integer({ min: 0 }), 0),
  paidAmountCents: withDefault(integer({ min: 0 }), 0),
  periodEnd: text(),
  periodStart: text(),
  phone: nullish(text()),
  playCount: withDefault(integer({ min: 0 }), 0),
  problemCount: withDefault(integer({ min: 0 }), 0),
  purchaseDate: nullish(text()),
  purchasedTotems: nullish(integer()),
  /** before an administrator's review */
  rawClassification: withDefault(text(), 'unknown'),
  registeredTotems: withDefault(integer({ min: 0 }), 0),
  reviewExpired: withDefault(boolean(), false),
  reviewExpiredReason: nullish(text()),
  /** an administrator found it in order */
  reviewedOk: withDefault(boolean(), false),
  stallCount: withDefault(integer({ min: 0 }), 0),
  subscriptions: withDefault(integer({ min: 0 }), 0),
  taxId: nullish(text()),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
  tradeName: nullish(text()),
  tvs: optional(list(CustomerTVRowSchema)),
  userId: text(),
}));

export const CustomerInvoiceRowSchema = object(() => ({
  amountCents: withDefault(integer({ min: 0 }), 0),
  chargeRef: text(),
  dueDate: nullish(text()),
  matchedBy: nullish(text()),
  method: nullish(text()),
  paidAt: nullish(text()),
  status: text(),
}));

export const CustomerTVRowSchema = object(() => ({
  availabilityRatio: nullish(number()),
  lastSeen: nullish(text()),
  name: nullish(text()),
  networkName: nullish(text()),
  problemCount: withDefault(integer({ min: 0 }), 0),
  status: nullish(text()),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
  tvId: text(),
}));

export const ReviewCustomerRequestSchema = object(() => ({
  reviewedOk: boolean(),
}));

export const UpdateCustomerProfileRequestSchema = object(() => ({
  contactEmails: optional(list(email(), { max: 20 })),
  contactPhones: optional(list(text(), { max: 20 })),
  customerNotes: nullish(text({ max: 2000 })),
  legalName: nullish(text({ max: 200 })),
  phone: nullish(text({ max: 40 })),
  /** YYYY-MM-DD or day/month/year */
  purchaseDate: nullish(text()),
  purchasedTotems: nullish(integer({ min: 0, max: 100000 })),
  taxId: nullish(text({ max: 40 })),
  tradeName: nullish(text({ max: 200 })),
}));

export const UpdateSubscriptionsRequestSchema = object(() => ({
  subscriptions: integer({ min: 0, max: 1000 }),
}));
