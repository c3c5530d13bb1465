import { randomInt, randomUUID } from 'node:crypto';

import type { Conditions } from './conditions';
import { samplePlaylist, type Playlist } from './media/playlists';
import { ScreenMemory, type Notes, type ScreenSettings } from './ScreenMemory';
import { readToken, writeToken, type TokenClaims } from './tokens';

const CODE_LIFETIME_MS = 300_000;

/** What a paired screen is given to prove itself, as it travels. */
export interface TokenBundle {
  tvId: string;
  userId: string;
  tokenType: 'Bearer';
  accessToken: string;
  expiresIn: number;
  expiresAt: string;
  refreshToken: string;
  refreshExpiresAt: string;
}

export interface Pairing {
  readonly id: string;
  readonly userId: string;
  /** How many token bundles were issued. Only the newest one's refresh token is good. */
  bundles: number;
  /** Access tokens of older bundles count as expired. */
  oldestBundle: number;
  /** The tokens of a new pairing, until the screen has used them. */
  result: TokenBundle | null;
  recoveries: number;
}

export interface Screen {
  readonly tvId: string;
  name: string;
  code: { readonly value: string; readonly expiresAt: number } | null;
  pairing: Pairing | null;
  /** The description that the screen gave of its device. */
  device: Readonly<Record<string, unknown>>;
  playlist: Playlist;
  /** By its owner, who can do so while it is off, too. */
  isLocked: boolean;
  /** When it has last sent a picture of what it shows. */
  pictureTakenAt?: number;
}

/** `removed`: the owner took the screen out of the account that this token belongs to. */
export type Identity = { kind: 'accepted'; screen: Screen } | { kind: 'expired' | 'refused' | 'removed' };

/** Who the screens are, which account they belong to, and what proves it. */
export class Screens {
  /** What a screen gets that nobody has given a playlist yet. */
  firstPlaylist: Playlist = samplePlaylist();
  private readonly screens = new Map<string, Screen>();
  private readonly endedPairings = new Set<string>();
  private readonly memory: ScreenMemory;

  constructor(
    private readonly conditions: Readonly<Conditions>,
    private readonly now: () => number,
    notes: Notes,
  ) {
    this.memory = new ScreenMemory(notes);
  }

  all(): Screen[] {
    return [...this.screens.values()];
  }

  find(tvId: string): Screen | null {
    return this.screens.get(tvId) ?? null;
  }

  /** The screen shows the code; whoever types it on the dashboard becomes its owner. */
  issueCode(tvId: string): { value: string; expiresAt: number } {
    const isTaken = (value: string) => this.all().some((screen) => screen.code?.value === value);
    let value: string;
    do value = String(randomInt(100_000, 1_000_000));
    while (isTaken(value));
    const code = { value, expiresAt: this.now() + CODE_LIFETIME_MS };
    this.ensure(tvId).code = code;
    return code;
  }

  /** Null when no screen shows this code any more. */
  pair(code: string, name?: string): Screen | null {
    const screen = this.all().find((each) => each.code?.value === code);
    if (!screen?.code || screen.code.expiresAt < this.now()) return null;
    screen.code = null;
    if (name) this.change(screen, { name });
    screen.pairing ??= newPairing(randomUUID(), 'user_demo');
    screen.pairing.result = this.issueTokens(screen, screen.pairing);
    return screen;
  }

  change(screen: Screen, settings: Partial<ScreenSettings>): void {
    this.memory.keep(screen.tvId, Object.assign(screen, settings));
  }

  remove(tvId: string): void {
    const screen = this.find(tvId);
    if (!screen?.pairing) return;
    this.endedPairings.add(screen.pairing.id);
    Object.assign(screen, { pairing: null, isLocked: false });
  }

  identify(accessToken: string): Identity {
    const claims = readToken(accessToken);
    if (claims?.use !== 'access' || this.conditions.refusesAccessTokens) return { kind: 'refused' };
    if (this.endedPairings.has(claims.pairing_id)) return { kind: 'removed' };
    const owned = this.owned(claims);
    if (!owned) return { kind: 'refused' };
    const { screen, pairing } = owned;
    if (this.isPast(claims) || claims.bundle < pairing.oldestBundle) return { kind: 'expired' };
    pairing.result = null;
    return { kind: 'accepted', screen };
  }

  /** New tokens for a refresh token, which is spent by it; null when the token isn't good. */
  refresh(refreshToken: string, tvId: string): TokenBundle | null {
    const claims = readToken(refreshToken);
    if (claims?.use !== 'refresh' || claims.tv_id !== tvId || this.conditions.refusesRefreshTokens)
      return null;
    const owned = this.owned(claims);
    if (!owned || this.isPast(claims) || claims.bundle !== owned.pairing.bundles) return null;
    return this.issueTokens(owned.screen, owned.pairing);
  }

  /** The tokens of a paired screen for the same device that has lost its memory; null for an unknown device. */
  recover(device: Readonly<Record<string, unknown>>): (TokenBundle & { recoveryCount: number }) | null {
    const isSame = (screen: Screen) =>
      ['brand', 'model', 'platform_id'].every((fact) => screen.device[fact] === device[fact]) &&
      (screen.device['device_bind'] ?? device['device_bind']) === device['device_bind'];
    const screen = this.all()
      .reverse()
      .find((each) => each.pairing && isSame(each));
    if (!screen?.pairing) return null;
    screen.pairing.recoveries += 1;
    return { ...this.issueTokens(screen, screen.pairing), recoveryCount: screen.pairing.recoveries };
  }

  /** From now on the screen's access token counts as expired, whatever it says itself. */
  expireAccessToken(tvId: string): void {
    const screen = this.find(tvId);
    if (screen?.pairing) screen.pairing.oldestBundle = screen.pairing.bundles + 1;
  }

  describe(tvId: string, device: Readonly<Record<string, unknown>>): void {
    const screen = this.ensure(tvId);
    screen.device = { ...screen.device, ...device };
  }

  private ensure(tvId: string): Screen {
    const known = this.screens.get(tvId);
    if (known) return known;
    const settings = { name: `TV ${this.screens.size + 1}`, playlist: this.firstPlaylist };
    const remembered = this.memory.recall(tvId) ?? settings;
    const screen: Screen = { tvId, code: null, pairing: null, device: {}, isLocked: false, ...remembered };
    this.screens.set(tvId, screen);
    return screen;
  }

  /**
   * The screen and the pairing that a token speaks of. Pairings live in memory only, so a screen that was paired
   * before the last restart is known by its token alone.
   */
  private owned(claims: TokenClaims): { screen: Screen; pairing: Pairing } | null {
    if (this.endedPairings.has(claims.pairing_id)) return null;
    const screen = this.ensure(claims.tv_id);
    screen.pairing ??= { ...newPairing(claims.pairing_id, claims.user_id), bundles: claims.bundle };
    return screen.pairing.id === claims.pairing_id ? { screen, pairing: screen.pairing } : null;
  }

  private isPast(claims: TokenClaims): boolean {
    return claims.exp * 1000 <= this.now();
  }

  private issueTokens(screen: Screen, pairing: Pairing): TokenBundle {
    pairing.bundles += 1;
    const { accessTokenS, refreshTokenS } = this.conditions;
    const issue = (use: TokenClaims['use'], lifetimeS: number) => {
      const exp = Math.floor(this.now() / 1000) + lifetimeS;
      const owner = { tv_id: screen.tvId, user_id: pairing.userId, pairing_id: pairing.id };
      return {
        token: writeToken({ use, ...owner, bundle: pairing.bundles, exp }),
        expiresAt: new Date(exp * 1000).toISOString(),
      };
    };
    const access = issue('access', accessTokenS);
    const refresh = issue('refresh', refreshTokenS);
    return {
      tvId: screen.tvId,
      userId: pairing.userId,
      tokenType: 'Bearer',
      accessToken: access.token,
      expiresIn: accessTokenS,
      expiresAt: access.expiresAt,
      refreshToken: refresh.token,
      refreshExpiresAt: refresh.expiresAt,
    };
  }
}

function newPairing(id: string, userId: string): Pairing {
  return { id, userId, bundles: 0, oldestBundle: 0, result: null, recoveries: 0 };
}
