// Users as administrators manage them.

import {
  anything,
  boolean,
  email,
  integer,
  list,
  map,
  nullish,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { BusinessNicheSchema } from './profile';

export const AdminUsersListResponseSchema = object(() => ({
  limit: integer(),
  offset: integer(),
  total: integer(),
  users: list(map(anything())),
}));

export const CreateUserRequestSchema = object(() => ({
  email: email(),
  isAdmin: withDefault(boolean(), false),
  name: nullish(text({ max: 120 })),
  niche: withDefault(BusinessNicheSchema, 'others'),
  password: text({ min: 6 }),
}));

export const CreateUserResponseSchema = object(() => ({
  createdAt: text(),
  email: text(),
  isAdmin: boolean(),
  message: text(),
  name: nullish(text()),
  niche: text(),
  uid: text(),
}));

/** Everything that belonged to the user goes too; what failed is counted for a later attempt. */
export const DeleteUserResponseSchema = object(() => ({
  aborted: boolean(),
  finishedAt: nullish(text()),
  startedAt: text(),
  steps: optional(list(map(anything()))),
  totalDeleted: integer(),
  totalErrors: integer(),
  uid: text(),
}));

/** Made with the master key, without an administrator's account. */
export const MasterCreateUserRequestSchema = object(() => CreateUserRequestSchema.fields());

export const MasterCreateUserResponseSchema = object(() => CreateUserResponseSchema.fields());

export const MasterUpdateAdminStatusRequestSchema = object(() => ({
  isAdmin: boolean(),
}));

export const MasterUpdateAdminStatusResponseSchema = object(() => UpdateAdminStatusResponseSchema.fields());

export const MasterUserListResponseSchema = object(() => ({
  description: text(),
  endpoints: list(text()),
}));

export const UpdateAdminStatusRequestSchema = object(() => ({
  isAdmin: boolean(),
}));

export const UpdateAdminStatusResponseSchema = object(() => ({
  isAdmin: boolean(),
  message: text(),
  /** the user's present token holds the old flag */
  requiresRelogin: withDefault(boolean(), true),
  uid: text(),
  updatedAt: text(),
}));
