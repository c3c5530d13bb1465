import * as v from 'valibot';

const TokenClaimsSchema = v.object({
  use: v.picklist(['access', 'refresh']),
  tv_id: v.string(),
  user_id: v.string(),
  pairing_id: v.string(),
  /** Number of the bundle, counted within the pairing, that this token was issued with. */
  bundle: v.number(),
  /** Seconds since the epoch. */
  exp: v.number(),
});

export type TokenClaims = v.InferOutput<typeof TokenClaimsSchema>;

/** A token of the real shape. Nobody checks its signature: there is nothing here to protect. */
export function writeToken(claims: TokenClaims): string {
  return [{ alg: 'none', typ: 'JWT' }, claims, 'stand-in'].map(encode).join('.');
}

export function readToken(token: string): TokenClaims | null {
  const payload = token.split('.')[1] ?? '';
  try {
    const claims: unknown = JSON.parse(Buffer.from(payload, 'base64url').toString());
    const checked = v.safeParse(TokenClaimsSchema, claims);
    return checked.success ? checked.output : null;
  } catch {
    // Whatever this is, it is no token of ours.
    return null;
  }
}

function encode(part: unknown): string {
  return Buffer.from(JSON.stringify(part)).toString('base64url');
}
