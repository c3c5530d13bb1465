import { LOCAL_KINDS, type MediaKind } from './formats';

/** What the players of a phone's media and of a USB stick's have in common: how much they hold, and what it is. */

export const MAX_LOCAL_MEDIAS = 10;
export const IMAGE_DURATION_SECONDS = 20;
export const PLAYLIST_FULL_MESSAGE = `Playlist cheia (${MAX_LOCAL_MEDIAS} mídias). Remova uma para enviar outra.`;

/** By the extension of a file name or an address. Null when that says nothing. */
export function resolveMediaKind(nameOrUrl: string): MediaKind | null {
  const name = nameOrUrl.replace(/[?#].*/s, '');
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  return name.includes('.') ? (LOCAL_KINDS.get(extension) ?? null) : null;
}

export const isVideoFile = (name: string): boolean => resolveMediaKind(name) === 'video';
export const isPlaylistFull = (count: number): boolean => count >= MAX_LOCAL_MEDIAS;
export const remainingMediaSlots = (count: number): number => Math.max(0, MAX_LOCAL_MEDIAS - count);
