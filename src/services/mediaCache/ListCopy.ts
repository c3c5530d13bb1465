import { guarded } from '../../lib/guarded';
import { InTurn } from '../../lib/InTurn';
import type { Files } from '../../platform';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { computeMediaSignature } from '../media/signatures';
import { TextFile } from '../persistence/TextFile';

const log = getLogger('media-cache');

/**
 * The playlist in a file, for the day when the key-value store is gone: a television deletes one that it can't open at
 * once. What it says of the files may be old. Never rejects.
 */
export class ListCopy {
  private readonly file: TextFile;
  /** The disk may be busy, and nobody waits for it. */
  private readonly turns = new InTurn();
  private signature: string | null = null;

  constructor(files: Files) {
    this.file = new TextFile('quenvaris-playlist.json', files);
  }

  async read(): Promise<string | null> {
    return (await guarded(log.warn, 'Cópia da playlist ilegível', () => this.file.read())) ?? null;
  }

  /** Writes only what plays differently, and not the progress of the downloads. */
  keep(medias: readonly Media[], text: string): void {
    const signature = computeMediaSignature(medias);
    if (signature === this.signature) return;
    this.signature = signature;
    void this.turns.run(async () => {
      const isWritten = await guarded(log.warn, 'Cópia da playlist não gravada', async () => {
        await this.file.write(text);
        return true;
      });
      if (!isWritten) this.signature = null;
    });
  }

  /** False when it is still there. */
  async remove(): Promise<boolean> {
    this.signature = null;
    const isGone = await this.turns.run(() =>
      guarded(log.warn, 'Cópia da playlist não removida', async () => {
        await this.file.remove();
        return true;
      }),
    );
    return isGone ?? false;
  }
}
