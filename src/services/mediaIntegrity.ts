/** Whether a downloaded file is the one that the server has published. */
import { device, type Files } from '../platform';
import { getLogger } from './logging/getLogger';
import type { Media } from './media/Media';

const log = getLogger('INTEGRITY');

const SHA256_LENGTH = 64;

export interface IntegrityVerdict {
  verdict: 'match' | 'mismatch' | 'unverifiable';
  expected: string | null;
  actual: string | null;
}

export function isVerifiable(media: Media): media is Media & { deliverySha256: string } {
  return media.deliverySha256?.trim().length === SHA256_LENGTH;
}

/** The file stays, whatever the verdict. Never rejects. */
export async function verifyDownloadedMedia(
  path: string,
  expectedSha256: string,
  files: Files = device.files,
): Promise<IntegrityVerdict> {
  const expected = expectedSha256.trim().toLowerCase();
  if (expected.length !== SHA256_LENGTH) return { verdict: 'unverifiable', expected: null, actual: null };
  const actual = await hashLocalFile(path, files);
  if (actual === null) return { verdict: 'unverifiable', expected, actual };
  if (actual === expected) {
    log.info('Integridade SHA-256 confirmada', { sha256: actual.slice(0, 12) });
    return { verdict: 'match', expected, actual };
  }
  log.error('Midia baixada diverge do hash publicado', {
    path,
    expected,
    actual,
    note: 'arquivo mantido; decisao de rebaixar cabe ao backend',
  });
  return { verdict: 'mismatch', expected, actual };
}

/** Null where the device can't tell. */
export async function hashLocalFile(path: string, files: Files = device.files): Promise<string | null> {
  try {
    return (await files.sha256(path))?.toLowerCase() ?? null;
  } catch {
    return null;
  }
}
