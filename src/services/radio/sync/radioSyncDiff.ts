/** What a new programme asks for, beside the files that are there. */
import type { RadioAudioEntry, RadioIndex, RadioProgramme } from '../programme';

export interface RadioSyncDiff {
  skip: boolean;
  toDownload: RadioAudioEntry[];
  toRemove: string[];
  reused: string[];
}

interface Present {
  version: string | null;
  entries: RadioIndex;
}

/**
 * Versions are the server's: those of one length are compared as texts, and of two lengths the pushed one counts as
 * newer.
 */
export function isNewerVersion(candidate: string | null, current: string | null): boolean {
  if (!current) return true;
  if (candidate === null) throw new Error('radio_config_update sem versão');
  return candidate.length === current.length ? candidate > current : true;
}

export function computeSyncDiff({ version, audios }: RadioProgramme, present: Present): RadioSyncDiff {
  if (!isNewerVersion(version, present.version)) {
    return { skip: true, toDownload: [], toRemove: [], reused: [] };
  }
  const { entries } = present;
  const isReusable = ({ id, checksum }: RadioAudioEntry) =>
    isReady(entries, id) && Boolean(checksum) && entries[id]?.checksum === checksum;
  const wanted = new Set(audios.map(({ id }) => id));
  return {
    skip: false,
    toDownload: audios.filter((audio) => !isReusable(audio)),
    toRemove: Object.keys(entries).filter((id) => !wanted.has(id)),
    reused: audios.filter(isReusable).map(({ id }) => id),
  };
}

/** Whether there is enough of it to take the place of the former one. */
export function canActivate(
  { audios }: Pick<RadioProgramme, 'audios'>,
  { entries }: Pick<Present, 'entries'>,
): { activate: boolean; missing: string[] } {
  const ready = audios.filter(({ id }) => isReady(entries, id));
  return {
    activate: ready.some(audios.some(isSong) ? isSong : isLinked),
    missing: missingIds(audios, entries),
  };
}

/** Whether it can ever be heard: announcements come between songs, or with their item of the playlist. */
export const canBeHeard = (audios: readonly RadioAudioEntry[]): boolean =>
  audios.some((audio) => isSong(audio) || isLinked(audio));

const isSong = ({ typeSlug }: RadioAudioEntry) => typeSlug === 'musica';
const isLinked = ({ linkedMediaId }: RadioAudioEntry) => Boolean(linkedMediaId);

export const isReady = (entries: RadioIndex, id: string): boolean => entries[id]?.state === 'ready';

export function missingIds(audios: readonly RadioAudioEntry[], entries: RadioIndex): string[] {
  return audios.filter(({ id }) => !isReady(entries, id)).map(({ id }) => id);
}
