import * as v from 'valibot';

import { TV_CONFIG_MODE_VALUES } from '../../constants/configModes';
import { asText, isRecord } from '../../lib/records';
import type { Media } from '../media/Media';

/** The screen's login. Times are ISO 8601. */
export interface AuthRecord {
  token: string;
  refreshToken?: string;
  userId: string;
  /** Left over from older versions: the TV identity manager knows the id in force. */
  tvId?: string;
  /** When the tokens were issued. Empty in a few records of old versions. */
  authenticatedAt: string;
  /** Missing means the same as `authenticatedAt`. */
  pairedAt?: string;
  expiresAt?: string;
  refreshExpiresAt?: string;
}

export interface MediaStateRecord {
  medias: readonly Media[];
  currentMediaIndex: number;
  tvState: string;
  /** Set on every write. */
  lastUpdated: string;
}

/** The login and the playlist as they were when the playlist was first stored; later only the playlist changes. */
export interface CompleteStateRecord extends AuthRecord {
  mediaState?: MediaStateRecord;
}

export const PriceTableDataSchema = v.object({
  configMode: v.picklist(TV_CONFIG_MODE_VALUES),
  priceTable: v.nullable(v.unknown()),
  /** A table without a version is a table all the same. */
  metadata: v.nullable(v.object({ version: v.optional(v.nullable(v.string()), null), cachedAt: v.number() })),
});

export type PriceTableData = v.InferOutput<typeof PriceTableDataSchema>;

const OPTIONAL_AUTH_TEXTS = ['refreshToken', 'tvId', 'pairedAt', 'expiresAt', 'refreshExpiresAt'] as const;

/** Reads a stored record; an empty member, or one of the wrong type, is left out. Null without a token or a user. */
export function toAuthRecord(data: unknown): AuthRecord | null {
  if (!isRecord(data)) return null;
  const { token, userId, authenticatedAt } = data;
  if (typeof token !== 'string' || typeof userId !== 'string') return null;
  const record: AuthRecord = {
    token,
    userId,
    authenticatedAt: typeof authenticatedAt === 'string' ? authenticatedAt : '',
  };
  for (const name of OPTIONAL_AUTH_TEXTS) {
    const value = asText(data[name]);
    if (value !== undefined) record[name] = value;
  }
  return record;
}

export function toCompleteStateRecord(data: unknown): CompleteStateRecord | null {
  const auth = toAuthRecord(data);
  if (!auth || !isRecord(data)) return null;
  const mediaState = toMediaState(data['mediaState']);
  return mediaState ? { ...auth, mediaState } : auth;
}

function toMediaState(data: unknown): MediaStateRecord | null {
  if (!isRecord(data) || !Array.isArray(data['medias'])) return null;
  const { medias, currentMediaIndex, tvState, lastUpdated } = data;
  return {
    medias: medias.filter(isStoredMedia),
    currentMediaIndex: typeof currentMediaIndex === 'number' ? currentMediaIndex : 0,
    tvState: typeof tvState === 'string' ? tvState : '',
    lastUpdated: typeof lastUpdated === 'string' ? lastUpdated : '',
  };
}

/** The player wrote the items itself, so what has an id and a type is one of them. */
function isStoredMedia(item: unknown): item is Media {
  return isRecord(item) && typeof item['id'] === 'string' && typeof item['type'] === 'string';
}
