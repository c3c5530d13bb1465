import { failAfter } from '../../lib/failAfter';
import type { VideoFrames } from '../players';
import { pageAddress } from './addresses';
import type { DeviceChannel } from './DeviceChannel';
import type { DeviceFacts } from './protocol';

const WIDTH = 320;
const SEEKING_MS = 30_000;

/** A film is drawn on a canvas, and the device process keeps the picture. */
export function pageVideoFrames(
  channel: DeviceChannel,
  { cacheDirectory }: Pick<DeviceFacts, 'cacheDirectory'>,
): VideoFrames {
  return {
    async frame(file, atMs, quality) {
      const film = document.createElement('video');
      try {
        await failAfter(
          seek(film, file, atMs / 1000),
          SEEKING_MS,
          () => new Error(`No frame in time: ${file}`),
        );
        if (film.videoWidth === 0) return null;
        const height = Math.round((WIDTH * film.videoHeight) / film.videoWidth);
        const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height });
        canvas.getContext('2d')?.drawImage(film, 0, 0, WIDTH, height);
        const picture = `${cacheDirectory}frame-${crypto.randomUUID()}.jpg`;
        const [, base64 = ''] = canvas.toDataURL('image/jpeg', quality).split(',');
        await channel.call('files.writeBase64', picture, base64);
        return picture;
      } finally {
        film.removeAttribute('src');
        film.load();
      }
    },
  };
}

function seek(film: HTMLVideoElement, file: string, seconds: number): Promise<void> {
  return new Promise((resolve, reject) => {
    film.onseeked = () => resolve();
    film.onerror = () => reject(new Error(film.error?.message ?? `Can't be read: ${file}`));
    Object.assign(film, { muted: true, preload: 'auto', src: pageAddress(file) });
    // Before the film has loaded, this is where it begins.
    film.currentTime = seconds;
  });
}
