/** How a finished pairing reaches the screen. `polling`: no message at all, so that the screen must ask for it. */
export const PAIRING_ROADS = [
  'tv_code_authenticate',
  'tv_pairing_token',
  'tv_paired',
  'confirmation',
  'polling',
] as const;

export type PairingRoad = (typeof PAIRING_ROADS)[number];

/**
 * `refuse`: as if nobody listened. `silent`: connections open, and nothing is ever said on them. `hang`: new ones don't even
 * open, and don't fail.
 */
export const REACHABILITIES = ['normal', 'refuse', 'silent', 'hang'] as const;

/**
 * What happens to a media file on its way. `short`: less comes than was announced. `portal`: the login page of a
 * shop's WiFi, with status 200. `cut` and `stall` strike in the middle of the file, and spare whoever resumes.
 */
export const MEDIA_TROUBLES = [
  'none',
  'slow',
  'cut',
  'stall',
  'short',
  'portal',
  'redirect',
  '403',
  '404',
  '503',
] as const;

/** How the stand-in behaves until it is told otherwise, good or bad. */
export interface Conditions {
  reachability: (typeof REACHABILITIES)[number];
  /** Every answer and message leaves this much later. */
  delayMs: number;
  /** Answers every request with this status, of which 200 says in its body that it has failed; null answers honestly. */
  failWith: number | null;
  /** Sends requests and new connections away for this long; null lets them in. */
  throttleS: number | null;
  mediaTrouble: (typeof MEDIA_TROUBLES)[number];
  /** The only media file that has the trouble, as "horario.jpg"; null for all of them. */
  troubledFile: string | null;
  /** The same for the files of the radio, always for all of them. */
  radioTrouble: (typeof MEDIA_TROUBLES)[number];
  pairingRoad: PairingRoad;
  /** Takes every access token for invalid, fresh ones too. */
  refusesAccessTokens: boolean;
  refusesRefreshTokens: boolean;
  /** Lifetimes of the tokens issued from now on. */
  accessTokenS: number;
  refreshTokenS: number;
}

const DAY_S = 86_400;

export const HEALTHY: Readonly<Conditions> = {
  reachability: 'normal',
  delayMs: 0,
  failWith: null,
  throttleS: null,
  mediaTrouble: 'none',
  radioTrouble: 'none',
  troubledFile: null,
  pairingRoad: 'tv_code_authenticate',
  refusesAccessTokens: false,
  refusesRefreshTokens: false,
  accessTokenS: 7 * DAY_S,
  refreshTokenS: 30 * DAY_S,
};
