import { Listeners } from '../../lib/Listeners';
import { screen, type Screen } from '../screen';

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
 * Gives every film its gain, also those that phones have sent; a stick's play as they are. The radio has none: its
 * volume is its programme's, and the dashboard's mute is for films.
 */
export class SoundMix {
  private settings: SoundSettings = { muted: false, volume: 1, duckFactor: 1 };
  private readonly listeners = new Listeners<[]>();

  constructor(private readonly owner: Pick<Screen, 'isOnItsOwn'> = screen) {}

  set(settings: SoundSettings): void {
    this.settings = settings;
    this.listeners.tell();
  }

  /** Applies the gain now and whenever it changes. Returns the way to leave. */
  follow(apply: (gain: Gain) => void): () => void {
    let applied = this.gain;
    apply(applied);
    return this.listeners.add(() => {
      const { gain } = this;
      if (gain.volume === applied.volume && gain.muted === applied.muted) return;
      applied = gain;
      apply(gain);
    });
  }

  private get gain(): Gain {
    // Without an account there is no dashboard, and nobody could lift a mute that an earlier one has left behind.
    if (this.owner.isOnItsOwn) return { volume: 1, muted: false };
    const { muted, volume, duckFactor } = this.settings;
    return { volume: volume * duckFactor, muted };
  }
}

export const soundMix = new SoundMix();
