// What most answers of the service have in common.

import {
  boolean,
  either,
  integer,
  list,
  nullable,
  nullish,
  object,
  optional,
  text,
  withDefault,
} from './json';

/** Most answers are this and their data. */
export const ApiResponseBaseSchema = object(() => ({
  message: nullish(text()),
  success: withDefault(boolean(), true),
}));

export const BatchResponseSchema = object(() => ({
  queued: integer(),
  success: boolean(),
  total: integer(),
}));

/** A request was refused because its body or parameters break the contract. */
export const HTTPValidationErrorSchema = object(() => ({
  detail: optional(list(ValidationErrorSchema)),
}));

export const MessageResponseSchema = object(() => ({
  message: nullable(text()),
  success: withDefault(boolean(), true),
}));

export const PaginationInfoSchema = object(() => ({
  hasNext: boolean(),
  hasPrevious: boolean(),
  limit: integer(),
  page: integer(),
  total: integer(),
  totalPages: integer(),
}));

export const ValidationErrorSchema = object(() => ({
  /** keys and indices that lead to the offending value */
  loc: list(either(text(), integer())),
  msg: text(),
  type: text(),
}));
