import { getLogger } from '../../logging/getLogger';

const log = getLogger('media-cache');

/** A whole file came, and it is not the one that was asked for. The server would soon send the same again. */
export class DamagedFileError extends Error {}

/** More of the file is here than before: no attempt in vain, and worth another one at once. */
export class BrokenLineError extends Error {}

export interface ReceivedFile {
  path: string;
  size: number;
  /** Unknown on some devices. */
  contentType: string | undefined;
  /** Only of a file that has just come in one piece. */
  md5?: string | undefined;
}

/** `reason` tells the log why the size has to do. */
export function requireSize(expected: number, actual: number, reason = ''): void {
  if (expected === actual) return;
  log.error(`⚠️ FALHA DE INTEGRIDADE - Tamanho diferente${reason}`, { expected, actual });
  throw new DamagedFileError(`Size mismatch: expected ${expected}, got ${actual}`);
}
