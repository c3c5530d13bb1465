import type { Files } from '../platform';
import { getLogger } from './logging/getLogger';

const log = getLogger('INTEGRITY');

const SHA256_LENGTH = 64;

/** Whether a downloaded file is the one that the server has published. It stays, whatever the verdict. Never rejects. */
export async function verifyDownloadedMedia(
  path: string,
  expectedSha256: string,
  files: Files,
): Promise<'match' | 'mismatch' | 'unverifiable'> {
  const expected = expectedSha256.trim().toLowerCase();
  if (expected.length !== SHA256_LENGTH) return 'unverifiable';
  const actual = await files.sha256(path).catch(() => null);
  if (actual === null) return 'unverifiable';
  if (actual === expected) {
    log.info('Integridade SHA-256 confirmada', { sha256: actual.slice(0, 12) });
    return 'match';
  }
  log.error('Midia baixada diverge do hash publicado', {
    path,
    expected,
    actual,
    note: 'arquivo mantido; decisao de rebaixar cabe ao backend',
  });
  return 'mismatch';
}
