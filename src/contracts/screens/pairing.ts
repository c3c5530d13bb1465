// How a screen gets its identity and its tokens, and how support looks into it.

import { ApiResponseBaseSchema } from '../answers';
import {
  anything,
  boolean,
  either,
  integer,
  list,
  map,
  nullable,
  nullish,
  number,
  object,
  strictObject,
  text,
  withDefault,
} from '../json';

export const AuthActiveCodeDebugEntrySchema = object(() => ({
  authCode: nullish(text()),
  connectionAlive: nullish(boolean()),
  debugNote: nullish(text()),
  hasConnection: nullish(boolean()),
  source: nullish(text()),
}));

/** What support sees about one pairing code. */
export const AuthSuccessDataSchema = object(() => ({
  activeCodes: nullish(list(AuthActiveCodeDebugEntrySchema)),
  authCode: nullish(text()),
  connectionAlive: nullish(boolean()),
  connectionId: nullish(text()),
  currentMappings: nullish(list(text())),
  isExpired: nullish(boolean()),
  isValid: nullish(boolean()),
  /** held by the server process that answers */
  localWorkerConnections: nullish(integer()),
  /** the code's raw entry in the code store */
  redisData: nullish(map(nullable(either(text(), number(), boolean())))),
  timestamp: nullish(text()),
  totalCodes: nullish(integer()),
  /** held by all server processes */
  totalSystemConnections: nullish(integer()),
}));

export const SuccessResponseSchema = object(() => ({
  data: nullish(AuthSuccessDataSchema),
  message: text(),
  success: withDefault(boolean(), true),
}));

/** Second step on the dashboard: pair the screen that shows the code. */
export const TVAuthenticateRequestSchema = strictObject(() => ({
  authCode: text({ min: 6, max: 6 }),
  description: nullish(text({ max: 500 })),
  name: text({ min: 1, max: 80 }),
}));

export const TVAuthenticateResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  expiresIn: nullish(integer()),
  pairingId: nullish(text()),
  status: nullish(text()),
  tvId: text({ min: 1 }),
  tvToken: text(),
  userId: nullish(text({ min: 1 })),
}));

export const TVCodeDataSchema = object(() => ({
  authCode: text(),
  expiresAt: text(),
  expiresIn: integer(),
  /** the screen's code was still good and is given again */
  isExisting: withDefault(boolean(), false),
  tvId: text({ min: 1 }),
}));

export const TVCodeGenerateRequestSchema = strictObject(() => ({
  deviceInfo: withDefault(
    nullable(
      map(nullable(either(text(), number(), boolean(), map(nullable(either(text(), number(), boolean())))))),
    ),
    {},
  ),
  tvId: text({ min: 1 }),
}));

export const TVCodeGenerateResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: TVCodeDataSchema,
}));

export const TVConnectionDebugDataSchema = object(() => ({
  allTvConnections: list(TVConnectionEntrySchema),
  isConnected: boolean(),
  totalTvConnections: integer(),
  tvId: text(),
  userId: text(),
  userTvConnections: list(text()),
}));

export const TVConnectionDebugResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: TVConnectionDebugDataSchema,
}));

export const TVConnectionEntrySchema = object(() => ({
  authenticated: boolean(),
  connectionId: text(),
  isActive: boolean(),
  tvId: nullish(text()),
  userId: nullish(text()),
}));

/** A device that lost its storage asks for the screen that it used to be. */
export const TVRecoverByDeviceRequestSchema = object(() => ({
  /** milliseconds since 1970, for information only */
  appInstallationTime: nullish(integer({ min: 0 })),
  brand: text({ min: 1, max: 128 }),
  /** the secret that binds the device to its screen */
  deviceBind: nullish(text({ max: 256 })),
  model: text({ min: 1, max: 128 }),
  osBuildFingerprint: nullish(text({ max: 1024 })),
  osBuildId: nullish(text({ max: 256 })),
  osInternalBuildId: nullish(text({ max: 256 })),
  /** stays the same when the application is installed again */
  platformId: text({ min: 8, max: 256 }),
}));

export const TVRecoverByDeviceResponseSchema = object(() => ({
  accessToken: text(),
  expiresAt: text(),
  /** seconds */
  expiresIn: integer(),
  recoveryCount: integer(),
  refreshExpiresAt: text(),
  refreshToken: text(),
  tokenType: withDefault(text(), 'Bearer'),
  tvId: text(),
  userId: text(),
}));

export const TVRefreshRequestSchema = object(() => ({
  refreshToken: text(),
  tvId: text(),
}));

export const TVRefreshResponseSchema = object(() => ({
  accessToken: text(),
  expiresAt: text(),
  /** seconds */
  expiresIn: integer(),
  refreshExpiresAt: nullish(text()),
  refreshToken: text(),
  tokenType: withDefault(text(), 'Bearer'),
  tvId: text(),
  userId: text(),
}));

/** First step on the dashboard: look at a code without using it. */
export const TVValidateCodeRequestSchema = strictObject(() => ({
  authCode: text({ min: 6, max: 6 }),
}));

export const TVValidateCodeResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  deviceInfo: nullish(map(anything())),
  expiresIn: integer(),
  tvId: text({ min: 1 }),
  valid: withDefault(boolean(), true),
}));
