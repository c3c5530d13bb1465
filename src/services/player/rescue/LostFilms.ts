import * as v from 'valibot';

import { guarded } from '../../../lib/guarded';
import { device, type KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { safeJsonParse } from '../../persistence/safeJsonParse';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';

const log = getLogger('video-codec-recovery');

const STORAGE_KEY = ACCOUNT_KEYS.LOST_FILMS;
const MOST_REMEMBERED = 50;

/**
 * The films that nothing has helped, not even a restart of the logic, until one of them plays to its end. A restart leads
 * back to the same item: without this list, a film that no decoder takes would restart the television at every pass.
 */
export class LostFilms {
  private files: readonly string[] | null = null;

  constructor(private readonly storage: KeyValueStore = device.storage) {}

  async has(file: string): Promise<boolean> {
    return (await this.read()).includes(file);
  }

  async add(file: string): Promise<void> {
    const files = await this.read();
    if (!files.includes(file)) await this.write([...files, file].slice(-MOST_REMEMBERED));
  }

  async forgive(file: string): Promise<void> {
    const files = await this.read();
    if (files.includes(file)) await this.write(files.filter((each) => each !== file));
  }

  private async read(): Promise<readonly string[]> {
    if (this.files) return this.files;
    const text = await guarded(log.warn, 'Falha ao ler vídeos sem conserto', () =>
      this.storage.get(STORAGE_KEY),
    );
    this.files ??= text ? safeJsonParse(text, [], v.array(v.string())) : [];
    return this.files;
  }

  private async write(files: readonly string[]): Promise<void> {
    this.files = files;
    await guarded(log.warn, 'Falha ao lembrar vídeo sem conserto', () =>
      this.storage.set(STORAGE_KEY, JSON.stringify(files)),
    );
  }
}

export const lostFilms = new LostFilms();
