import type { NativeServiceEvents, NativeServiceTable } from '../../../platform';
import type { Television } from './Television';

/** The sticks in a television, by their paths, and the files on each. */
export class Sticks {
  readonly inside = new Map<string, readonly string[]>();
  asked = 0;
  isGranted = true;
  isListable = true;
  isCountable = true;
  /** The system has made the window anew that had asked. */
  losesAnswer = false;

  constructor(private readonly tv: Television) {}

  /** From the next start on, which has a device of its own, at the latest. */
  provide(): void {
    this.tv.device.nativeServices.provided.USBStorageModule = this.service;
  }

  async plug(path: string, files: readonly string[]): Promise<void> {
    this.inside.set(path, files);
    await this.tell('USB_MOUNTED', path);
  }

  async pull(path: string): Promise<void> {
    this.inside.delete(path);
    await this.tell('USB_UNMOUNTED', path);
  }

  /** The system tells of it, and so does the package's own look at the sticks. */
  private async tell(
    event: Extract<keyof NativeServiceEvents, `USB_${string}`>,
    path: string,
  ): Promise<void> {
    this.tv.device.nativeServices.emit(event, { path });
    await this.tv.pass(50);
    this.tv.device.nativeServices.emit(event, { path });
    await this.tv.pass(50);
  }

  /** Unread while the permission is missing. */
  private read<T>(answer: T): T {
    if (!this.isListable || !this.isGranted) throw new Error('EACCES');
    return answer;
  }

  private readonly service: NativeServiceTable['USBStorageModule'] = {
    getConnectedUSBs: async () => {
      if (!this.isCountable) throw new Error('DeadObjectException');
      return [...this.inside.keys()].map((path) => ({ path, label: path.slice(5) }));
    },
    listMediaFiles: async (path) =>
      this.read(this.inside.get(path) ?? []).map((name) => ({
        path: `${path}/${name}`,
        filename: name.slice(name.lastIndexOf('/') + 1),
        type: name.endsWith('mp4') ? 'video' : 'image',
        size: 2048,
        lastModified: 1,
        extension: name.slice(-3),
      })),
    checkPath: async (path) => {
      const exists = [...this.inside].some(
        ([stick, files]) => path === stick || files.some((name) => path === `${stick}/${name}`),
      );
      return { exists, isDirectory: false, isReadable: exists };
    },
    checkStoragePermission: async () => ({ granted: this.isGranted, sdkVersion: 31, canRequest: true }),
    requestStoragePermission: async () => {
      this.asked += 1;
      // The question lies in front of the player.
      const { applicationState } = this.tv.device;
      applicationState.change('background');
      await Promise.resolve();
      this.isGranted = true;
      applicationState.change('active');
      if (this.losesAnswer) await new Promise(() => undefined);
      return { granted: true, status: 'granted' };
    },
  };
}
