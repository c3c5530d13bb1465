import type { Files } from '../platform';
import { getLogger } from './logging/getLogger';
import type { Media } from './media/Media';

const log = getLogger('INTEGRITY');

const SHA256_LENGTH = 64;

/** Whether the server has published what the media's file has to be. @public For who asks before the file is there. */
export const isVerifiable = ({ deliverySha256 = '' }: Pick<Media, 'deliverySha256'>): boolean =>
  deliverySha256.trim().length === SHA256_LENGTH;

/** Whether a downloaded file is the one that the server has published. It stays, whatever the verdict. Never rejects. */
export async function verifyDownloadedMedia(
  path: string,
  expectedSha256: string,
  files: Files,
): Promise<'match' | 'mismatch' | 'unverifiable'> {
  if (!isVerifiable({ deliverySha256: expectedSha256 })) return 'unverifiable';
  const expected = expectedSha256.trim().toLowerCase();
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
