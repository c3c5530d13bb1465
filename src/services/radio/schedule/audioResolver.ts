import { isAudioThere } from '../radioService';
import { type RadioStoreApi, useRadioStore } from '../radioStore';

/** What it takes to play an audio. */
export interface ResolvedRadioAudio {
  path: string;
  /** Sound levels at both ends, in dB. */
  energyStart: readonly number[];
  energyEnd: readonly number[];
  loudnessLufs: number | null;
  durationMs: number | null;
}

export class AudioResolver {
  constructor(
    private readonly store: Pick<RadioStoreApi, 'getState'> = useRadioStore,
    private readonly isThere = isAudioThere,
  ) {}

  /** Null when its file isn't on the disk, whatever the programme believes. One that was refused is worth a try. */
  async resolve(audioId: string): Promise<ResolvedRadioAudio | null> {
    const { audios, index } = this.store.getState();
    const path = index[audioId]?.path;
    const audio = audios.find(({ id }) => id === audioId);
    if (!audio || !path || !(await this.isThere(audio))) return null;
    return {
      path,
      energyStart: audio.energyStart ?? [],
      energyEnd: audio.energyEnd ?? [],
      loudnessLufs: audio.loudnessLufs ?? null,
      durationMs: audio.durationMs ?? null,
    };
  }
}

export const audioResolver = new AudioResolver();
