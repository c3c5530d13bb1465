import type { JSHandle, Page } from 'playwright-core';

/** In samples: the page looks at the sound piece by piece. */
const PIECE = 1024;
/** Of full scale, which nobody hears in a shop. */
const SILENCE = 0.003;

interface Stretch {
  isSilent: boolean;
  ms: number;
}

/** Everything that the page gives out from now on, at the volume at which it does. */
export class SoundRecording {
  private constructor(private readonly heard: JSHandle<{ peaks: number[]; rate: number }>) {}

  static async start(page: Page): Promise<SoundRecording> {
    // Browsers keep quiet until somebody has touched the page.
    await page.mouse.click(1, 1);
    const heard = await page.evaluateHandle((piece) => {
      const context = new AudioContext();
      const ear = context.createScriptProcessor(piece, 1, 1);
      const peaks: number[] = [];
      ear.onaudioprocess = ({ inputBuffer }) =>
        peaks.push(Math.max(...inputBuffer.getChannelData(0).map(Math.abs)));
      ear.connect(context.destination);
      const players = new WeakSet<HTMLVideoElement>();
      HTMLVideoElement.prototype.play = function (this: HTMLVideoElement) {
        if (!players.has(this)) context.createMediaElementSource(this).connect(ear);
        players.add(this);
        return HTMLMediaElement.prototype.play.call(this);
      };
      return { peaks, rate: context.sampleRate };
    }, PIECE);
    return new SoundRecording(heard);
  }

  /** Sound and silence in turn. */
  async stretches(): Promise<Stretch[]> {
    const { peaks, rate } = await this.heard.jsonValue();
    const stretches: Stretch[] = [];
    for (const peak of peaks) {
      const isSilent = peak < SILENCE;
      const last = stretches.at(-1);
      const stretch = last?.isSilent === isSilent ? last : { isSilent, ms: 0 };
      if (stretch !== last) stretches.push(stretch);
      stretch.ms += (PIECE * 1000) / rate;
    }
    return stretches;
  }
}
