import { errorText } from '../../../lib/errorText';
import { InTurn } from '../../../lib/InTurn';
import { device, type Files } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { TextFile } from '../TextFile';
import type { TextReading } from '../tripleRedundantStore';

const log = getLogger('fs-auth-backup');

/** A further copy of the login in a file of its own, for the day when all layers are empty. Never rejects. */
export class FsAuthBackup {
  private readonly file: TextFile;
  /** Saves are started in the background: they land in their order, and never after a removal. */
  private readonly turns = new InTurn();

  constructor(files: Files = device.files) {
    this.file = new TextFile('quenvaris-auth-backup.json', files);
  }

  saveAuthBackup(text: string): Promise<void> {
    return this.turns.run(async () => {
      if (this.file.path === null) {
        log.warn('FileSystem backup desabilitado: sem diretório de documentos');
        return;
      }
      try {
        await this.file.write(text);
        log.debug('FileSystem backup gravado (atômico)', { size: text.length });
      } catch (error) {
        log.warn('Falha ao gravar FileSystem backup (não crítico)', { error: errorText(error) });
      }
    });
  }

  readAuthBackup(): Promise<TextReading> {
    return this.turns.run(async () => {
      try {
        const text = await this.file.read();
        if (text === null) log.debug('FileSystem backup não existe');
        else if (text.trim() === '') log.warn('FileSystem backup vazio');
        else {
          log.debug('FileSystem backup lido', { size: text.length });
          return { text, isUnreadable: false };
        }
        return { text: null, isUnreadable: false };
      } catch (error) {
        log.warn('Falha ao ler FileSystem backup (não crítico)', { error: errorText(error) });
        return { text: null, isUnreadable: true };
      }
    });
  }

  /** Tells whether the backup is gone. */
  clearAuthBackup(): Promise<boolean> {
    return this.turns.run(async () => {
      try {
        await this.file.remove();
        log.debug('FileSystem backup removido');
        return true;
      } catch (error) {
        log.warn('Falha ao remover FileSystem backup (não crítico)', { error: errorText(error) });
        return false;
      }
    });
  }
}
