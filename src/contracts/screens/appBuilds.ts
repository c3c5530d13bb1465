// Builds of the television's application, and which screens run what.

import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  object,
  oneOf,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

export const AppBuildSchema = strictObject(() => ({
  ...AppBuildCreateSchema.fields(),
  created_at: optional(dateTime()),
  id: text(),
  is_active: withDefault(boolean(), true),
}));

export const AppBuildCreateSchema = strictObject(() => ({
  /** "universal" runs on every device */
  abi: withDefault(oneOf('universal', 'armeabi-v7a', 'arm64-v8a', 'x86', 'x86_64'), 'universal'),
  changelog: text({ min: 10 }),
  channel: withDefault(oneOf('production', 'canary', 'dev-native-v1'), 'production'),
  github_asset_id: nullish(text()),
  install_method: withDefault(oneOf('auto', 'silent', 'assisted'), 'auto'),
  md5: nullish(text()),
  notes: nullish(text()),
  runtime_version: withDefault(text(), 'native-v1'),
  sha256: nullish(text()),
  /** of the certificate that signs the package */
  signature_sha256: text(),
  size_bytes: nullish(integer({ above: 0 })),
  /** only these screens are ever offered the build */
  target_tv_ids: nullish(list(text())),
  url: text(),
  version: text(),
  version_code: integer({ above: 0 }),
}));

/** The logic that the screens of a channel should run. */
export const ExpectedVersionResponseSchema = object(() => ({
  channel: text(),
  runtimeVersion: text(),
  success: boolean(),
  updateId: text(),
}));

/** Screens that run the same logic. */
export const FleetVersionGroupSchema = object(() => ({
  channel: text(),
  count: withDefault(integer({ min: 0 }), 0),
  isExpected: withDefault(boolean(), false),
  jsVersion: nullish(text()),
  runtimeVersion: text(),
  updateId: nullish(text()),
}));

/** A screen that does not run what it should. */
export const FleetVersionPendingTVSchema = object(() => ({
  channel: nullish(text()),
  currentUpdateId: nullish(text()),
  expectedUpdateId: nullish(text()),
  jsVersion: nullish(text()),
  networkName: nullish(text()),
  ownerName: nullish(text()),
  runtimeVersion: nullish(text()),
  /** "unknown" when the screen's version is not known */
  status: withDefault(oneOf('outdated', 'unknown'), 'outdated'),
  tvId: text(),
  tvName: nullish(text()),
}));

export const PublishRequestSchema = strictObject(() => ({
  force: withDefault(boolean(), false),
  /** every screen when absent */
  target_tv_ids: nullish(list(text())),
}));
