// Votes on generated images.

import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  number,
  object,
  oneOf,
  optional,
  text,
  withDefault,
} from '../json';

/**
 * Describes votes on generated images from both sides: what a user submits, what comes back, and
 * what an administrator lists and counts. A vote is tied to its image by turnId, which the
 * request, the returned vote and the list item all require. The request admits only "up" or
 * "down", while the answers take rating as plain text, so a reader of answers should cope with
 * other values.
 */
export const AdminFeedbackItemSchema = object(() => ({
  comment: nullish(text()),
  createdAt: nullish(dateTime()),
  imageUrl: nullish(text()),
  orientation: nullish(text()),
  prompt: nullish(text()),
  /** "up" or "down" */
  rating: text(),
  regenGranted: withDefault(boolean(), false),
  templateId: nullish(text()),
  turnId: text(),
  userEmail: nullish(text()),
  userId: text(),
}));

/**
 * Both fields may be missing, so a reader needs a fallback for items before looping over them.
 */
export const AdminFeedbackListResponseSchema = object(() => ({
  items: optional(list(AdminFeedbackItemSchema)),
  nextCursor: nullish(text()),
}));

/**
 * The counts fall back to 0, but approvalRate stays empty when it is not sent, so keep "no rate"
 * apart from a rate of 0.
 */
export const AdminFeedbackSummaryResponseSchema = object(() => ({
  approvalRate: nullish(number()),
  negative: withDefault(integer({ min: 0 }), 0),
  positive: withDefault(integer({ min: 0 }), 0),
  total: withDefault(integer({ min: 0 }), 0),
}));

export const FeedbackResponseSchema = object(() => ({
  comment: nullish(text()),
  createdAt: nullish(dateTime()),
  rating: text(),
  /** a free attempt to make up for it */
  regenGranted: withDefault(boolean(), false),
  turnId: text(),
  updatedAt: nullish(dateTime()),
}));

/**
 * Only rating and turnId are required. An empty turnId is refused, as its length must lie between
 * 1 and 128.
 */
export const SubmitFeedbackRequestSchema = object(() => ({
  comment: nullish(text({ max: 1000 })),
  imageUrl: nullish(text()),
  orientation: nullish(text({ max: 16 })),
  prompt: nullish(text({ max: 2000 })),
  rating: oneOf('up', 'down'),
  sessionId: nullish(text({ max: 128 })),
  templateId: nullish(text({ max: 128 })),
  turnId: text({ min: 1, max: 128 }),
}));

/**
 * The grant is called regenerationGranted here but regenGranted inside feedback. Each falls back
 * to false by itself, and nothing in this shape makes the two agree.
 */
export const SubmitFeedbackResultSchema = object(() => ({
  compensationReason: nullish(text()),
  feedback: FeedbackResponseSchema,
  regenerationGranted: withDefault(boolean(), false),
}));
