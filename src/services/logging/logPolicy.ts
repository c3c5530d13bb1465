/** Which lines are kept, and which of them matter most when there is no room for all. */
import { getApiEnvironment } from '../../constants/apiConfig';

export const LEVEL_RANK = { debug: 10, info: 20, warn: 30, error: 40 } as const;

export type LogLevel = keyof typeof LEVEL_RANK;

export const PRIORITY_PROBATIVE = 100;
export const PRIORITY_ERROR = 80;
export const PRIORITY_WARN = 60;
export const PRIORITY_INFO = 40;
export const PRIORITY_DEBUG = 20;

const LEVEL_PRIORITY: Readonly<Record<string, number>> = {
  error: PRIORITY_ERROR,
  warn: PRIORITY_WARN,
  info: PRIORITY_INFO,
};

/** Their lines prove to a customer what a screen played, and when. */
const PROBATIVE_TAGS: ReadonlySet<string> = new Set([
  'MEDIA-PLAYBACK',
  'MEDIA-PLAYER',
  'PLAYLIST',
  'DELIVERY',
  'INTEGRITY',
  'PAIRING',
  'BOOT',
  'AUTH',
]);

let minLevelOverride: LogLevel | null = null;

export function setMinLogLevel(level: LogLevel): void {
  minLevelOverride = level;
}

export function getMinLogLevel(): LogLevel {
  if (minLevelOverride) return minLevelOverride;
  try {
    return getApiEnvironment() === 'production' ? 'info' : 'debug';
  } catch {
    // A device that can't say which build it runs is worth every line.
    return 'debug';
  }
}

export function shouldProcess(level: LogLevel): boolean {
  return LEVEL_RANK[level] >= LEVEL_RANK[getMinLogLevel()];
}

export function isProbativeTag(tag: string): boolean {
  return PROBATIVE_TAGS.has(tag.toUpperCase());
}

export function logPriority(entry: { tag: string; level: string }): number {
  if (isProbativeTag(entry.tag)) return PRIORITY_PROBATIVE;
  return LEVEL_PRIORITY[entry.level] ?? PRIORITY_DEBUG;
}
