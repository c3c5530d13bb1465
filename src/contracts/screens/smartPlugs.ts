// Plugs that switch a screen's power on and off by timetable, through the owner's Tuya account.

import {
  anything,
  boolean,
  integer,
  list,
  nullish,
  object,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * Holds only the plug; the screen it is tied to is not part of this body and comes back as tvId in
 * the answer.
 */
export const AssociateTuyaDeviceRequestSchema = object(() => ({
  deviceId: text({ min: 1 }),
}));

export const AssociateTuyaDeviceResponseSchema = object(() => ({
  deviceId: text(),
  deviceName: text(),
  message: text(),
  success: withDefault(boolean(), true),
  tvId: text(),
}));

/**
 * Only connected must be present, so an account that is not linked can be described without a
 * token or an expiry.
 */
export const CredentialsStatusResponseSchema = strictObject(() => ({
  accessToken: nullish(text()),
  connected: boolean(),
  expiresAt: nullish(text()),
}));

/**
 * Both times are required even when enabled is false. They are plain text with no pattern, so a
 * malformed time passes this schema.
 */
export const DayScheduleRequestSchema = object(() => ({
  enabled: boolean(),
  offTime: text(),
  onTime: text(),
}));

/**
 * Has the same fields as DayScheduleRequestSchema but is declared apart, so a limit added to the
 * request does not make stored days unreadable.
 */
export const DayScheduleResponseSchema = object(() => ({
  enabled: boolean(),
  offTime: text(),
  onTime: text(),
}));

export const DeleteScheduleResponseSchema = object(() => ({
  message: text(),
  success: boolean(),
  tvId: text(),
}));

/** The plug already switches another screen. */
export const DeviceAlreadyAssociatedErrorSchema = object(() => ({
  associatedTvId: text(),
  error: text(),
  success: withDefault(boolean(), false),
}));

/**
 * The value is left open because its kind depends on the code: a switch takes true or false, a
 * brightness a number.
 */
export const DeviceCommandSchema = object(() => ({
  /** such as "switch" or "brightness" */
  code: text(),
  value: anything(),
}));

/**
 * At least one command is needed; an empty list is refused.
 */
export const DeviceCommandRequestSchema = object(() => ({
  commands: list(DeviceCommandSchema, { min: 1 }),
}));

export const DeviceCommandResponseSchema = object(() => ({
  message: text(),
  success: boolean(),
}));

/**
 * A plug's status may be null or absent, which differs from an empty list, so check it before
 * looking up a code.
 */
export const DeviceResponseSchema = object(() => ({
  /** Tuya's code, such as "cz" for a socket */
  category: text(),
  icon: text(),
  id: text(),
  name: text(),
  online: boolean(),
  room: nullish(text()),
  status: nullish(list(TuyaDeviceStatusSchema)),
}));

/**
 * A plug can have several switches, so switchCode tells which one newState belongs to.
 */
export const DeviceToggleResponseSchema = object(() => ({
  deviceId: text(),
  deviceName: text(),
  message: nullish(text()),
  /** true is on */
  newState: boolean(),
  success: boolean(),
  /** such as "switch_1" */
  switchCode: text(),
}));

/**
 * The total is a field of its own and is not compared with the length of devices.
 */
export const DevicesListResponseSchema = object(() => ({
  devices: list(DeviceResponseSchema),
  total: integer(),
}));

export const DisassociateTuyaDeviceResponseSchema = object(() => ({
  message: text(),
  success: withDefault(boolean(), true),
  tvId: text(),
}));

/**
 * Both fields have defaults, so an empty object is a valid answer and reads as a success.
 */
export const DisconnectTuyaAccountResponseSchema = strictObject(() => ({
  message: withDefault(text(), 'Tuya account disconnected successfully'),
  success: withDefault(boolean(), true),
}));

/** The owner has not scanned the code yet. */
export const PendingAuthResponseSchema = strictObject(() => ({
  message: withDefault(text(), 'User has not scanned QR code yet'),
  status: withDefault(text(), 'pending'),
  success: withDefault(boolean(), true),
}));

export const QRRequestSchema = strictObject(() => ({
  /** shown by the Smart Life app */
  userCode: text({ min: 4, max: 50 }),
}));

/**
 * Without expiresIn the code counts as good for 300 seconds, which is five minutes. The token and
 * the URL have no default and must be present.
 */
export const QRResponseSchema = strictObject(() => ({
  /** seconds */
  expiresIn: withDefault(integer(), 300),
  qrToken: text(),
  /** opens the Smart Life app when scanned */
  qrUrl: text(),
  success: withDefault(boolean(), true),
}));

/**
 * Each day may be left out or null, but globalEnabled must always be sent. A day that is given
 * needs all three of its fields.
 */
export const SaveScheduleRequestSchema = object(() => ({
  friday: nullish(DayScheduleRequestSchema),
  globalEnabled: boolean(),
  monday: nullish(DayScheduleRequestSchema),
  saturday: nullish(DayScheduleRequestSchema),
  sunday: nullish(DayScheduleRequestSchema),
  thursday: nullish(DayScheduleRequestSchema),
  tuesday: nullish(DayScheduleRequestSchema),
  wednesday: nullish(DayScheduleRequestSchema),
}));

export const SaveScheduleResponseSchema = object(() => ({
  message: text(),
  success: boolean(),
  tvId: text(),
}));

/** The owner scanned the code and the account is linked. */
export const TokenResponseSchema = strictObject(() => ({
  accessToken: text(),
  expiresIn: integer(),
  refreshToken: text(),
  status: withDefault(text(), 'authorized'),
  success: withDefault(boolean(), true),
  tokenType: withDefault(text(), 'Bearer'),
}));

/**
 * An absent list of plugs does not tell whether an account is linked; hasTuyaCredentials does.
 */
export const TuyaDeviceAvailableResponseSchema = object(() => ({
  availableDevices: optional(list(TuyaDeviceWithAssociationSchema)),
  currentDeviceId: nullish(text()),
  hasTuyaCredentials: boolean(),
}));

/**
 * Pairs a code with a value as DeviceCommandSchema does, but reports a state instead of asking for
 * one.
 */
export const TuyaDeviceStatusSchema = object(() => ({
  /** such as "switch_1" */
  code: text(),
  value: anything(),
}));

/**
 * Gives the power state as one boolean, where DeviceResponseSchema carries the list of codes and
 * values.
 */
export const TuyaDeviceWithAssociationSchema = object(() => ({
  icon: text(),
  id: text(),
  /** already switches this screen */
  isCurrent: boolean(),
  isOn: boolean(),
  name: text(),
  online: boolean(),
  room: nullish(text()),
}));

/**
 * Mirrors SaveScheduleRequestSchema field by field, so a field added to one needs its counterpart
 * here to be read back. A day without a timetable may be null or absent.
 */
export const TuyaScheduleResponseSchema = object(() => ({
  friday: nullish(DayScheduleResponseSchema),
  globalEnabled: boolean(),
  monday: nullish(DayScheduleResponseSchema),
  saturday: nullish(DayScheduleResponseSchema),
  sunday: nullish(DayScheduleResponseSchema),
  thursday: nullish(DayScheduleResponseSchema),
  tuesday: nullish(DayScheduleResponseSchema),
  wednesday: nullish(DayScheduleResponseSchema),
}));
