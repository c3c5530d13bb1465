// Signing up, in and through an invitation.

import { boolean, email, integer, nullish, object, strictObject, text, withDefault } from '../json';
import { BusinessNicheSchema } from './profile';

export const AcceptInviteRequestSchema = object(() => ({
  password: text({ min: 8, max: 128 }),
  token: text(),
}));

export const AcceptInviteResponseSchema = object(() => ({
  accessToken: text(),
  message: withDefault(text(), 'Conta ativada com sucesso'),
  refreshToken: text(),
  tokenType: withDefault(text(), 'bearer'),
}));

export const EmailPasswordLoginRequestSchema = strictObject(() => ({
  email: email(),
  password: text({ min: 6, max: 128 }),
}));

export const FirebaseAuthRequestSchema = strictObject(() => ({
  /** for the log only */
  email: nullish(text()),
  firebaseToken: text(),
}));

export const InviteUserRequestSchema = object(() => ({
  email: email(),
  isAdmin: withDefault(boolean(), false),
  name: nullish(text({ max: 120 })),
  niche: withDefault(BusinessNicheSchema, 'others'),
}));

export const InviteUserResponseSchema = object(() => ({
  email: text(),
  expiresAt: text(),
  inviteLink: text(),
  isAdmin: withDefault(boolean(), false),
  message: text(),
  name: nullish(text()),
  niche: withDefault(text(), 'others'),
  uid: text(),
}));

/** Asks for no password, so that the answer cannot betray a right one. */
export const ResendConfirmationRequestSchema = object(() => ({
  email: email(),
}));

export const SignupRequestSchema = object(() => ({
  email: email(),
  name: nullish(text({ max: 120 })),
  niche: withDefault(BusinessNicheSchema, 'others'),
  password: text({ min: 8, max: 128 }),
  phone: nullish(text({ max: 20 })),
  /** from a screen's code, when the sign-up began there */
  tvToken: nullish(text({ max: 128 })),
}));

/** The same whether or not the address has an account. */
export const SignupResponseSchema = object(() => ({
  message: text(),
  success: withDefault(boolean(), true),
}));

export const TokenSchema = object(() => ({
  accessToken: text(),
  refreshToken: text(),
  tokenType: withDefault(text(), 'bearer'),
}));

export const ValidateInviteResponseSchema = object(() => ({
  email: withDefault(text(), ''),
  expiresAt: withDefault(text(), ''),
  valid: boolean(),
}));

export const VerifyTokenResponseSchema = object(() => ({
  email: nullish(text()),
  expiresAt: nullish(integer()),
  niche: nullish(text()),
  tokenType: nullish(text()),
  userId: nullish(text()),
  valid: boolean(),
}));
