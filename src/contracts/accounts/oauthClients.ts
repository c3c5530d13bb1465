// Applications of partners, and how users let them in.

import {
  anything,
  boolean,
  integer,
  list,
  map,
  nullish,
  object,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

export const AuthorizeRequestSchema = strictObject(() => ({
  clientId: text(),
  codeChallenge: nullish(text()),
  codeChallengeMethod: nullish(text()),
  redirectUri: text(),
  responseType: text(),
  scope: text(),
  /** comes back with the answer and proves that it is the client's own */
  state: nullish(text()),
  /** ignored: it is the user who signed in */
  userId: nullish(text()),
}));

export const CreateClientRequestSchema = strictObject(() => ({
  description: text(),
  logoUrl: nullish(text()),
  name: text(),
  redirectUris: list(text()),
  scopes: nullish(list(text())),
  website: nullish(text()),
}));

export const GenerateAuthURLRequestSchema = strictObject(() => ({
  clientId: text(),
  redirectUri: text(),
  scope: text(),
  /** comes back with the answer and proves that it is the client's own */
  state: nullish(text()),
}));

export const OAuthAuthorizeResponseSchema = object(() => ({
  authorizationCode: text(),
  expiresIn: integer(),
  message: text(),
  redirectUri: text(),
  state: nullish(text()),
  success: withDefault(boolean(), true),
}));

export const OAuthClientCreateResponseSchema = object(() => ({
  client: map(anything()),
  message: text(),
}));

export const OAuthClientPublicInfoSchema = object(() => ({
  clientId: text(),
  description: withDefault(text(), ''),
  logoUrl: nullish(text()),
  name: text(),
  redirectUris: optional(list(text())),
  scopes: withDefault(list(text()), []),
  website: nullish(text()),
}));

export const OAuthClientsListResponseSchema = object(() => ({
  clients: list(map(anything())),
  total: integer(),
}));

export const OAuthDeleteClientResponseSchema = object(() => ({
  message: text(),
}));

export const OAuthGenerateAuthURLResponseSchema = object(() => ({
  authUrl: text(),
  state: text(),
}));

export const OAuthMessageResponseSchema = object(() => ({
  message: text(),
}));

export const OAuthTokenResponseSchema = object(() => ({
  accessToken: text(),
  expiresIn: integer(),
  refreshToken: nullish(text()),
  scope: text(),
  tokenType: text(),
}));

export const OAuthUpdateClientResponseSchema = object(() => ({
  message: text(),
}));

export const RevokeRequestSchema = strictObject(() => ({
  token: text(),
  tokenTypeHint: nullish(text()),
}));

export const UpdateClientRequestSchema = strictObject(() => ({
  active: nullish(boolean()),
  description: nullish(text()),
  logoUrl: nullish(text()),
  name: nullish(text()),
  redirectUris: nullish(list(text())),
  scopes: nullish(list(text())),
  website: nullish(text()),
}));
