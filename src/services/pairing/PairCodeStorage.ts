import * as v from 'valibot';

import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { device, type FileInfo, type Files, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

const log = getLogger('pair-code-storage');

const CODE_KEY = ACCOUNT_KEYS.PAIR_CODE;
const FILE_PATH_KEY = ACCOUNT_KEYS.PAIR_CODE_FILE_PATH;
const FILE_NAME = 'pair_code.txt';

const StoredCodeSchema = v.object({
  code: v.string(),
  timestamp: v.string(),
  createdAt: v.number(),
  metadata: v.optional(v.unknown()),
});

export type StoredPairCode = v.InferOutput<typeof StoredCodeSchema>;

export type CodeFileInfo =
  { exists: false; path: string } | { exists: true; path: string; size: number; modificationTime: number };

/** A pairing code on the disk. Screens of today only clear what earlier ones may have left there. */
export class PairCodeStorage {
  constructor(
    private readonly storage: KeyValueStore = device.storage,
    private readonly files: Files = device.files,
  ) {}

  async savePairCode(code: string, metadata?: unknown): Promise<void> {
    try {
      const now = new Date();
      const stored: StoredPairCode = {
        code,
        timestamp: now.toISOString(),
        createdAt: now.getTime(),
        ...(metadata !== undefined && { metadata }),
      };
      await this.storage.set(CODE_KEY, JSON.stringify(stored));
      await this.savePairCodeToFile(code);
      log.info('Código de pareamento salvo', { length: code.length });
    } catch (error) {
      log.error('Erro ao salvar código de pareamento', { error: errorText(error) });
      throw error;
    }
  }

  async readPairCode(): Promise<StoredPairCode | null> {
    try {
      const text = await this.storage.get(CODE_KEY);
      return text === null ? null : v.parse(StoredCodeSchema, JSON.parse(text));
    } catch {
      // Damaged or unreadable: there is no code to be had.
      return null;
    }
  }

  async clearPairCode(): Promise<void> {
    try {
      await this.storage.remove(CODE_KEY);
      await this.clearPairCodeFile();
      log.info('Código de pareamento removido');
    } catch (error) {
      log.error('Erro ao remover código de pareamento', { error: errorText(error) });
      throw error;
    }
  }

  async hasPairCode(): Promise<boolean> {
    return Boolean((await this.readPairCode())?.code);
  }

  async getCurrentCode(): Promise<string | null> {
    return (await this.readPairCode())?.code ?? null;
  }

  async isCodeExpired(minutes = 30): Promise<boolean> {
    const stored = await this.readPairCode();
    return stored === null || Date.now() - stored.createdAt > minutes * 60_000;
  }

  async savePairCodeToFile(code: string): Promise<void> {
    const directory = this.files.documentDirectory;
    if (!directory) {
      log.warn('Diretório de documentos não disponível');
      return;
    }
    await guarded(log.warn, 'Erro ao salvar código em arquivo', async () => {
      const path = directory + FILE_NAME;
      await this.files.writeText(path, `${code}\n${new Date().toISOString()}`);
      await this.storage.set(FILE_PATH_KEY, path);
    });
  }

  async getCodeFileInfo(): Promise<CodeFileInfo> {
    try {
      const path = await this.storage.get(FILE_PATH_KEY);
      if (!path) return { exists: false, path: '' };
      const info: FileInfo = await this.files.info(path);
      if (!info.exists) return { exists: false, path };
      return { exists: true, path, size: info.size, modificationTime: info.modificationTime };
    } catch {
      return { exists: false, path: '' };
    }
  }

  async clearPairCodeFile(): Promise<void> {
    await guarded(log.warn, 'Erro ao remover arquivo de código', async () => {
      const directory = this.files.documentDirectory;
      // A factory reset may have erased the note of where it lies.
      const path = (await this.storage.get(FILE_PATH_KEY)) ?? (directory && directory + FILE_NAME);
      if (!path) return;
      await this.files.delete(path);
      await this.storage.remove(FILE_PATH_KEY);
    });
  }
}

export const pairCodeStorage = new PairCodeStorage();
