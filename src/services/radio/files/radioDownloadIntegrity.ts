/** When a begun download is of use, when a file counts as whole, and how long to wait after a failure. */

const MIN_VALID_BYTES = 1024;
/** The server's sizes are taken before it works on the files. */
const SIZE_TOLERANCE = 0.98;
const BACKOFF_BASE_MS = 500;

export type ResumeDecision = { action: 'restart' } | { action: 'resume'; from: number };

export type IntegrityVerdict =
  { ok: true } | { ok: false; reason: 'empty' | 'truncated'; size: number; expected: number };

/** `expected` is 0 when nobody has told the size. */
export function decideResume({
  bytesOnDisk,
  expected,
}: {
  bytesOnDisk: number;
  expected: number;
  attempt: number;
}): ResumeDecision {
  const isOfUse = bytesOnDisk >= MIN_VALID_BYTES && bytesOnDisk < expected;
  return isOfUse ? { action: 'resume', from: bytesOnDisk } : { action: 'restart' };
}

export function checkIntegrity({ size, expected }: { size: number; expected: number }): IntegrityVerdict {
  if (size < MIN_VALID_BYTES) return { ok: false, reason: 'empty', size, expected };
  if (size < expected * SIZE_TOLERANCE) return { ok: false, reason: 'truncated', size, expected };
  return { ok: true };
}

/** Whether the server has sent the rest; with 200 it sends the whole file. */
export const resumeHonored = (status: number): boolean => status === 206;

/** Attempts count from 1. */
export function backoffDelay(attempt: number, baseMs = BACKOFF_BASE_MS, random = Math.random): number {
  return Math.round(baseMs * 2 ** (attempt - 1) * (0.5 + random() * 0.5));
}
