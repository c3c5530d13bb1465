import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../logging/safeJsonParse';

const log = getLogger('video-codec-recovery');

const STORAGE_KEY = '@quenvaris:codec_restart_media';
const MOST_REMEMBERED = 50;

/**
 * The videos for which the logic was restarted to free its decoders. A restart leads back to the same item: one that
 * the decoder will never take would restart the television at every pass.
 */
export class RestartCulprits {
  private files: readonly string[] | null = null;

  constructor(private readonly storage: KeyValueStore = device.storage) {}

  /** True when the file has had its restart. Else it has it now. */
  async hadItsRestart(file: string): Promise<boolean> {
    const files = await this.read();
    if (files.includes(file)) return true;
    await this.write([...files, file].slice(-MOST_REMEMBERED));
    return false;
  }

  /** It plays after all. */
  async forgive(file: string): Promise<void> {
    const files = await this.read();
    if (files.includes(file)) await this.write(files.filter((each) => each !== file));
  }

  private async read(): Promise<readonly string[]> {
    if (this.files) return this.files;
    const text = await guarded(log.warn, 'Falha ao ler vídeos que reiniciaram o app', () =>
      this.storage.get(STORAGE_KEY),
    );
    this.files = text ? safeJsonParse(text, [], v.array(v.string())) : [];
    return this.files;
  }

  private async write(files: readonly string[]): Promise<void> {
    this.files = files;
    await guarded(log.warn, 'Falha ao lembrar vídeo que reiniciou o app', () =>
      this.storage.set(STORAGE_KEY, JSON.stringify(files)),
    );
  }
}

export const restartCulprits = new RestartCulprits();
