/** How the radio's files are named. The ids come from the server, and must not lead out of the directory. */
import type { RadioAudioEntry } from '../programme';

/** Paths are URIs: a "%" in a name could stand for a "/". */
const PLAIN_NAME = /^[\w-][\w.-]{0,127}$/;
const FINISHED = /^(.+)\.mp3$/;
const BEGINNING = /^([^~]+)(?:~.*)?\.part$/;

export const isPlainFileName = (id: string): boolean => PLAIN_NAME.test(id);

export const finishedName = (id: string): string => `${id}.mp3`;

/** Where the beginning of a file waits for its rest: that of another content doesn't fit. Null without a checksum. */
export function beginningName({ id, checksum }: Pick<RadioAudioEntry, 'id' | 'checksum'>): string | null {
  return checksum ? `${id}~${checksum.replace(/[^\w-]/g, '_').slice(0, 80)}.part` : null;
}

export const isBeginningOf = (name: string, id: string): boolean => BEGINNING.exec(name)?.[1] === id;

/** The ids, each once, whose files nobody wants any more. */
export function orphanFiles(names: readonly string[], keep: Iterable<string>): string[] {
  const kept = new Set(keep);
  const ids = names.flatMap((name) => (FINISHED.exec(name) ?? BEGINNING.exec(name))?.[1] ?? []);
  return [...new Set(ids)].filter((id) => !kept.has(id));
}
