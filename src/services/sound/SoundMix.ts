import { Listeners } from '../../lib/Listeners';

export interface SoundSettings {
  /** The dashboard's. */
  muted: boolean;
  /** The dashboard's, 0 to 1. */
  volume: number;
  /** By how much the radio lowers the films while it plays: 1 is not at all. */
  duckFactor: number;
}

export interface Gain {
  /** 0 to 1. */
  volume: number;
  muted: boolean;
}

/**
 * What each source of sound makes of the settings. A new source is a row here. The radio has none: its volume is its
 * programme's, and the dashboard's mute is for films.
 */
const SOURCES = {
  playlist: ({ volume, duckFactor, muted }: SoundSettings): Gain => ({ volume: volume * duckFactor, muted }),
  /** The films of a phone or a stick play as they are. */
  local: (): Gain => ({ volume: 1, muted: false }),
};

export type SoundSource = keyof typeof SOURCES;

/** Gives everything that can be heard its gain. */
export class SoundMix {
  private settings: SoundSettings = { muted: false, volume: 1, duckFactor: 1 };
  private readonly listeners = new Listeners<[]>();

  set(settings: SoundSettings): void {
    this.settings = settings;
    this.listeners.tell();
  }

  gainOf(source: SoundSource): Gain {
    return SOURCES[source](this.settings);
  }

  /** Applies the source's gain now and whenever it changes. Returns the way to leave. */
  follow(source: SoundSource, apply: (gain: Gain) => void): () => void {
    let applied = this.gainOf(source);
    apply(applied);
    return this.listeners.add(() => {
      const gain = this.gainOf(source);
      if (gain.volume === applied.volume && gain.muted === applied.muted) return;
      applied = gain;
      apply(gain);
    });
  }
}

export const soundMix = new SoundMix();
