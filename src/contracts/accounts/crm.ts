// WhatsApp messages to customers, sent through the CRM.

import {
  boolean,
  integer,
  list,
  map,
  nullish,
  number,
  object,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

export const CrmAuthorizeUrlResponseSchema = object(() => ({
  authorizeUrl: text(),
  state: text(),
}));

export const CrmCompleteConnectionRequestSchema = strictObject(() => ({
  code: text({ min: 1, max: 2048 }),
  state: text({ min: 1, max: 512 }),
}));

export const CrmConnectionStatusResponseSchema = object(() => ({
  accessTokenMask: nullish(text()),
  companyId: nullish(text()),
  companyName: nullish(text()),
  companySlug: nullish(text()),
  configured: withDefault(boolean(), false),
  connectedAt: nullish(text()),
  preferredInstanceId: nullish(text()),
  scopes: optional(list(text())),
  status: withDefault(text(), 'disconnected'),
  updatedAt: nullish(text()),
}));

export const CrmContactLinkResponseSchema = object(() => ({
  confidence: nullish(number()),
  contactId: nullish(text()),
  contactName: nullish(text()),
  linked: withDefault(boolean(), false),
  manual: withDefault(boolean(), false),
  matchedBy: nullish(text()),
  phone: nullish(text()),
  updatedAt: nullish(text()),
  userId: text(),
}));

export const CrmContactSearchItemSchema = object(() => ({
  contactId: text(),
  name: nullish(text()),
  phone: nullish(text()),
}));

export const CrmContactSearchResponseSchema = object(() => ({
  contacts: optional(list(CrmContactSearchItemSchema)),
}));

export const CrmInstanceListResponseSchema = object(() => ({
  instances: optional(list(CrmInstanceModelSchema)),
  preferredInstanceId: nullish(text()),
}));

export const CrmInstanceModelSchema = object(() => ({
  connected: withDefault(boolean(), false),
  instanceId: text(),
  name: nullish(text()),
  provider: nullish(text()),
}));

/** Overrules the automatic match. */
export const CrmLinkContactRequestSchema = strictObject(() => ({
  contactId: text({ min: 1, max: 256 }),
  phone: nullish(text({ max: 32 })),
}));

/** Stays after it was sent, as the record of what was sent. */
export const CrmQueueItemSchema = object(() => ({
  alertId: nullish(text()),
  attempts: withDefault(integer(), 0),
  contactId: nullish(text()),
  createdAt: nullish(text()),
  itemId: text(),
  lastError: nullish(text()),
  nextAttemptAt: nullish(text()),
  phone: nullish(text()),
  reason: nullish(text()),
  recipientLabel: nullish(text()),
  source: text(),
  status: text(),
  updatedAt: nullish(text()),
  userId: nullish(text()),
}));

export const CrmQueueListResponseSchema = object(() => ({
  items: optional(list(CrmQueueItemSchema)),
  summary: optional(map(integer())),
}));

/** Matches the CRM's contacts with the users, in the background. */
export const CrmReconcileContactsResponseSchema = object(() => ({
  contactPages: withDefault(integer(), 0),
  contactsFetched: withDefault(integer(), 0),
  error: nullish(text()),
  failed: withDefault(integer(), 0),
  finished: withDefault(boolean(), false),
  linked: withDefault(integer(), 0),
  manualPreserved: withDefault(integer(), 0),
  /** fetching, then matching, then "done" */
  phase: withDefault(text(), 'done'),
  rateLimited: withDefault(integer(), 0),
  runId: nullish(text()),
  running: withDefault(boolean(), false),
  state: withDefault(text(), 'idle'),
  unmatched: withDefault(integer(), 0),
  usersScanned: withDefault(integer(), 0),
  usersTotal: withDefault(integer(), 0),
}));

export const CrmReprocessResponseSchema = object(() => ({
  newItemId: nullish(text()),
  reprocessed: boolean(),
}));

export const CrmSetInstanceRequestSchema = strictObject(() => ({
  instanceId: nullish(text({ max: 256 })),
}));
