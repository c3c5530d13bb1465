// Commands that reach into a running screen.

import { ApiResponseBaseSchema } from '../answers';
import {
  boolean,
  dateTime,
  integer,
  nullish,
  number,
  object,
  oneOf,
  strictObject,
  text,
  withDefault,
} from '../json';
import { AudioSettingsSchema } from './records';

export const AdminLockStatusResponseSchema = object(() => ({
  isLocked: boolean(),
  lockReason: nullish(text()),
  lockedAt: nullish(dateTime()),
  lockedBy: nullish(text()),
  tvCount: integer({ min: 0 }),
  userId: text(),
}));

/** In maintenance a screen lets go of the foreground, so that support can open the device's settings. */
export const AdminMaintenanceModeRequestSchema = object(() => ({
  /** the screen ends it after 15 minutes when absent */
  durationMs: nullish(integer({ above: 0, max: 3600000 })),
  enabled: withDefault(boolean(), true),
  reason: nullish(text({ min: 1, max: 256 })),
}));

export const AdminMaintenanceModeResponseSchema = object(() => ({
  adminId: text(),
  enabled: boolean(),
  message: text(),
  ownerId: text(),
  success: boolean(),
  timestamp: text(),
  tvId: text(),
}));

export const AdminMediaControlResponseSchema = object(() => ({
  action: text(),
  adminId: text(),
  /** only for "goto" */
  index: nullish(integer()),
  message: text(),
  ownerId: text(),
  success: boolean(),
  timestamp: text(),
  tvId: text(),
}));

export const AudioControlCommandSchema = strictObject(() => ({
  action: oneOf('mute', 'unmute', 'set_volume'),
  /** only for "set_volume" */
  volume: nullish(number({ min: 0, max: 1 })),
}));

export const AudioControlResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  settings: nullish(AudioSettingsSchema),
}));

export const MediaControlCommandSchema = strictObject(() => ({
  action: oneOf('next', 'previous', 'play', 'pause', 'goto'),
  /** only for "goto" */
  index: nullish(integer({ min: 0 })),
}));

export const MediaControlResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  action: nullish(text()),
  /** only for "goto" */
  index: nullish(integer()),
  tvId: nullish(text({ min: 1 })),
}));
