// A customer's logo, colours and contact details, which fill their designs.

import { boolean, integer, list, map, nullish, object, optional, text, withDefault } from '../json';

export const BrandFieldModelSchema = object(() => ({
  key: text(),
  kind: withDefault(text(), 'text'),
  label: text(),
  /** may have several values, such as phone numbers */
  multi: withDefault(boolean(), false),
}));

export const BrandFieldOptionModelSchema = object(() => ({
  key: text(),
  kind: withDefault(text(), 'text'),
  label: text(),
}));

export const BrandFieldsResponseSchema = object(() => ({
  fields: optional(list(BrandFieldOptionModelSchema)),
}));

export const BrandLogoUploadRequestSchema = object(() => ({
  filename: text({ min: 1, max: 300 }),
}));

export const BrandLogoUploadResponseSchema = object(() => ({
  cacheControl: withDefault(text(), ''),
  contentType: text(),
  publicUrl: text(),
  uploadUrl: text(),
}));

export const BrandProfileResponseSchema = object(() => ({
  fields: optional(list(BrandFieldModelSchema)),
  /** kept, but left out of designs */
  hidden: optional(list(text())),
  importMinPrice: nullish(text()),
  /** that one design uses */
  maxValuesPerField: withDefault(integer(), 3),
  multi: optional(map(list(text()))),
  systemMinPrice: nullish(text()),
  values: optional(map(text())),
}));

export const UpdateBrandProfileRequestSchema = object(() => ({
  /** kept, but left out of designs */
  hidden: optional(list(text())),
  importMinPrice: nullish(text({ max: 16 })),
  multi: optional(map(list(text()))),
  values: optional(map(text())),
}));
