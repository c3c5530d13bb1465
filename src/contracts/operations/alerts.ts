// Notices that administrators put on the dashboard.

import {
  boolean,
  dateTime,
  list,
  matching,
  nullable,
  nullish,
  object,
  oneOf,
  text,
  withDefault,
} from '../json';

/**
 * Built at once and shared by the create, answer and update schemas, so a theme added here is
 * accepted in all of them.
 */
export const AlertThemeSchema = oneOf('danger', 'warning', 'success');

/**
 * An absent createdBy becomes "script", while null is kept as null. status and theme also have
 * defaults, but null is refused for them.
 */
export const SystemAlertCreateSchema = object(() => ({
  createdBy: withDefault(nullable(text()), 'script'),
  message: text({ min: 1, max: 2000 }),
  metadata: nullish(SystemAlertMetadataSchema),
  scheduleEnd: dateTime(),
  scheduleStart: dateTime(),
  /** false hides it */
  status: withDefault(boolean(), true),
  theme: withDefault(AlertThemeSchema, 'warning'),
  title: text({ min: 1, max: 200 }),
}));

/**
 * The contact is 10 to 15 digits and nothing else: a plus sign, a space or a dash makes it
 * invalid.
 */
export const SystemAlertMetadataSchema = object(() => ({
  /** also sends it by WhatsApp */
  dispatchWhatsapp: nullish(boolean()),
  /** such as "tvs" or "media" */
  targetPages: nullish(list(text())),
  /** none means everybody */
  targetUserIds: nullish(list(text())),
  /** used when no users are named */
  whatsappContact: nullish(matching(/^\d{10,15}$/)),
}));

export const SystemAlertResponseSchema = object(() => ({
  createdAt: dateTime(),
  createdBy: nullish(text()),
  id: text(),
  message: text({ min: 1, max: 2000 }),
  metadata: nullish(SystemAlertMetadataSchema),
  scheduleEnd: dateTime(),
  scheduleStart: dateTime(),
  /** false hides it */
  status: withDefault(boolean(), true),
  theme: withDefault(AlertThemeSchema, 'warning'),
  title: text({ min: 1, max: 200 }),
  updatedAt: dateTime(),
}));

/**
 * There are no defaults here, on purpose of the result: an absent status or theme stays absent
 * instead of turning into true or "warning". Unknown keys are shed, so a misspelt field gives no
 * error.
 */
export const SystemAlertUpdateSchema = object(() => ({
  message: nullish(text({ min: 1, max: 2000 })),
  metadata: nullish(SystemAlertMetadataSchema),
  scheduleEnd: nullish(dateTime()),
  scheduleStart: nullish(dateTime()),
  status: nullish(boolean()),
  theme: nullish(AlertThemeSchema),
  title: nullish(text({ min: 1, max: 200 })),
}));
