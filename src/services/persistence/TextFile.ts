import { device, type Files } from '../../platform';

/** A small file in the document directory that is always whole: a power cut leaves the old text or the new one. */
export class TextFile {
  constructor(
    private readonly name: string,
    private readonly files: Files = device.files,
  ) {}

  /** Null where the device has no document directory. */
  get path(): string | null {
    const directory = this.files.documentDirectory;
    return directory === null ? null : directory + this.name;
  }

  /** Null when there is no such file; rejects when there is one that can't be read. */
  async read(): Promise<string | null> {
    const { path } = this;
    if (path === null) return null;
    try {
      return await this.files.readText(path);
    } catch (error) {
      const info = await this.files.info(path);
      if (!info.exists) return null;
      throw error;
    }
  }

  async write(text: string): Promise<void> {
    const { path } = this;
    if (path === null) throw new Error('document directory unavailable');
    try {
      await this.files.writeText(unfinished(path), text);
      await this.files.move(unfinished(path), path);
    } catch (error) {
      // The reason of the failure matters more than a remainder, which the next write or removal takes along.
      await this.files.delete(unfinished(path)).catch(() => undefined);
      throw error;
    }
  }

  async remove(): Promise<void> {
    const { path } = this;
    if (path === null) return;
    await this.files.delete(path);
    // What a power cut left behind holds the same secrets.
    await this.files.delete(unfinished(path));
  }
}

const unfinished = (path: string) => `${path}.tmp`;
