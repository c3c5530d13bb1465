import type { Files } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import { verifyDownloadedMedia } from '../../mediaIntegrity';
import { DamagedFileError, type ReceivedFile, requireSize } from './receivedFile';
import { refusePage } from './refusePage';

const log = getLogger('media-cache');

/** Rejects what isn't the media's file: with a `DamagedFileError` when all of it had to come to tell. */
export async function checkFile(media: Media, file: ReceivedFile, files: Files): Promise<void> {
  const { md5, optimizedSize } = media.metadata?.optimization ?? {};
  if (media.type !== 'text') await refusePage(file, files);
  // A mismatch is only logged: whether the file is sent anew is the server's decision.
  await verifyDownloadedMedia(file.path, media.deliverySha256 ?? '', files);
  // To compute it here would hold up the films that are to begin meanwhile.
  if (md5 && file.md5) return requireMd5(md5, file.md5, file);
  if (optimizedSize) {
    const reason = md5 ? ' (MD5 indisponível)' : ' (MD5 não disponível)';
    requireSize(optimizedSize, file.size, reason);
    log.info(`✅ Validação por tamanho OK${reason}`);
  } else if (md5) {
    log.warn('⚠️ Download sem validação de integridade (MD5 falhou, sem tamanho esperado)');
  }
}

function requireMd5(expected: string, actual: string, { path }: ReceivedFile): void {
  if (expected.toLowerCase() === actual.toLowerCase()) {
    log.info('✅ MD5 validation passed');
    return;
  }
  log.error('⚠️ FALHA DE INTEGRIDADE - MD5 mismatch, arquivo corrompido deletado', {
    expected: expected.slice(0, 8),
    actual: actual.slice(0, 8),
    path,
  });
  throw new DamagedFileError(`MD5 checksum mismatch: expected ${expected}, got ${actual}`);
}
