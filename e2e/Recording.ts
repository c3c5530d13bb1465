import type { Browser, CDPSession, Page } from 'playwright-core';

import { mediaFile } from '../simulator/service/media/files';

/** Something that filled the screen for a while; null for whatever is none of the wanted pictures, such as black. */
export interface Scene {
  file: string | null;
  isBlack: boolean;
  /** On the clock of the machine, in milliseconds. */
  from: number;
  to: number;
}

interface Frame {
  at: number;
  jpeg: string;
}

/** Small enough to compare by the hundred, large enough to tell the pictures apart. */
const SIZE = { width: 64, height: 36 };
/** Of 255, on average: what a film moves, and what a picture loses when it is packed. */
const MOST_DIFFERENCE = 20;
const BRIGHTEST_BLACK = 2;

/** Every frame that the browser has put on its screen, whatever the page believes of itself. */
export class Recording {
  private readonly frames: Frame[] = [];

  private constructor(
    private readonly browser: Browser,
    private readonly session: CDPSession,
  ) {}

  static async start(browser: Browser, page: Page): Promise<Recording> {
    const session = await page.context().newCDPSession(page);
    const recording = new Recording(browser, session);
    session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
      recording.frames.push({ at: (metadata.timestamp ?? Number.NaN) * 1000, jpeg: data });
      // Its page may have gone.
      session.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined);
    });
    await session.send('Page.startScreencast', {
      format: 'jpeg',
      quality: 80,
      maxWidth: SIZE.width,
      maxHeight: SIZE.height,
    });
    return recording;
  }

  /** What was on the screen, one picture after the other. */
  async stop(files: readonly string[]): Promise<Scene[]> {
    await this.session.send('Page.stopScreencast');
    const at = Date.now();
    const seen = await this.recognize(files);
    const scenes: Scene[] = [];
    this.frames.forEach((frame, i) => {
      const { file, isBlack } = seen[i] ?? { file: null, isBlack: false };
      const last = scenes.at(-1);
      if (last) last.to = frame.at;
      if (last?.file !== file || last.isBlack !== isBlack) {
        scenes.push({ file, isBlack, from: frame.at, to: at });
      }
    });
    const last = scenes.at(-1);
    if (last) last.to = at;
    return scenes;
  }

  /** A browser is the nearest thing that can read pictures and films. */
  private async recognize(files: readonly string[]): Promise<Pick<Scene, 'file' | 'isBlack'>[]> {
    const reader = await this.browser.newPage();
    const wanted = files.map((file) => ({
      file,
      type: file.endsWith('.mp4') ? 'video/mp4' : 'image/jpeg',
      base64: mediaFile(file, 0)?.toString('base64') ?? '',
    }));
    // The benchmark's runner marks every function with a helper that the page doesn't have.
    await reader.evaluate('globalThis.__name = (marked) => marked');
    const seen = await reader.evaluate(
      async ({ wanted, jpegs, size, mostDifference, brightestBlack }) => {
        const canvas = new OffscreenCanvas(size.width, size.height);
        const context = canvas.getContext('2d', { willReadFrequently: true });
        const pixels = (picture: CanvasImageSource) => {
          context?.drawImage(picture, 0, 0, size.width, size.height);
          return context?.getImageData(0, 0, size.width, size.height).data ?? new Uint8ClampedArray();
        };
        const load = async (type: string, base64: string) => {
          const source = `data:${type};base64,${base64}`;
          if (type === 'image/jpeg') {
            const image = new Image();
            image.src = source;
            await image.decode();
            return image;
          }
          const video = document.createElement('video');
          video.src = source;
          // The first frame can be drawn only once the film has moved.
          video.currentTime = 1;
          await new Promise((resolve) => (video.onseeked = resolve));
          return video;
        };
        const references: { file: string; data: Uint8ClampedArray }[] = [];
        for (const { file, type, base64 } of wanted) {
          references.push({ file, data: pixels(await load(type, base64)) });
        }
        const seen: { file: string | null; isBlack: boolean }[] = [];
        for (const jpeg of jpegs) {
          const data = pixels(await load('image/jpeg', jpeg));
          const alike = references.find(
            (reference) =>
              data.reduce((sum, value, i) => sum + Math.abs(value - (reference.data[i] ?? 0)), 0) /
                data.length <
              mostDifference,
          );
          // Every fourth number is the opacity, which is full.
          const isBlack = data.every((value, i) => i % 4 === 3 || value <= brightestBlack);
          seen.push({ file: alike?.file ?? null, isBlack });
        }
        return seen;
      },
      {
        wanted,
        jpegs: this.frames.map(({ jpeg }) => jpeg),
        size: SIZE,
        mostDifference: MOST_DIFFERENCE,
        brightestBlack: BRIGHTEST_BLACK,
      },
    );
    await reader.close();
    return seen;
  }
}
