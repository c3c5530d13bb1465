import type { Screen } from '../screen';

const LONGEST_PAUSE_MS = 120_000;

/** Videos leave the line to the download of an update, but not for long: on a slow one it takes an hour. */
export async function pausingVideos<T>(
  screen: Pick<Screen, 'setUpdateDownloading'>,
  download: () => Promise<T>,
): Promise<T> {
  const goOn = () => screen.setUpdateDownloading(false);
  screen.setUpdateDownloading(true);
  const timer = setTimeout(goOn, LONGEST_PAUSE_MS);
  try {
    return await download();
  } finally {
    clearTimeout(timer);
    goOn();
  }
}
